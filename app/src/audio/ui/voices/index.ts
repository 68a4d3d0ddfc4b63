// Voices outside any one book, and the pieces that every screen chooses a voice with.

import { traitSentence } from '../../voice/trait-sentence.ts'
import { A } from '../kit/lib.ts'
import { designer } from './designer/designer.ts'
import { parseChange } from './designer/designer-words.ts'
import { ensureDesigner } from './designer/download.ts'
import { chosenElsewhere, engineCards } from './engine-cards.ts'
import { browse, gallery, galleryModal } from './gallery.ts'
import { choose, pending } from './new-books.ts'
import { voicePicker } from './picker.ts'
import { render } from './place.ts'
import { fromRecording } from './recording.ts'
import { connectService } from './service-key.ts'

declare module '../kit/lib.ts' {
  interface Members {
    voices: typeof voices
  }
}

const voices = {
  render,
  choose,
  pending,
  engineCards,
  chosenElsewhere,
  connectService,
  gallery,
  browse,
  galleryModal,
  voicePicker,
  ensureDesigner,
  designer,
  traitSentence,
  parseChange,
  fromRecording,
}

A.voices = voices
