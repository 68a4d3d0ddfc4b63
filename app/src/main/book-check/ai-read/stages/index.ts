import type { Stage } from '../../types.ts'
import type { Read } from '../read.ts'
import { briefStage } from './brief.ts'
import { continuityStage } from './continuity.ts'
import { growStage } from './grow.ts'
import { linesStage, titlesStage } from './lines.ts'
import { notesStage } from './notes.ts'

export const STAGES: Record<Stage, (read: Read) => Promise<void>> = {
  notes: notesStage,
  brief: briefStage,
  continuity: continuityStage,
  lines: linesStage,
  titles: titlesStage,
  grow: growStage,
}
