// One draft as each kind works on it, and what it may answer.

import type { BookRecord, WriterAnswer } from '../../../common/records/book-record.ts'
import { type Refusal, refusal } from '../../../common/result.ts'
import type { Question, WriterFailure } from '../../ai/writer-queue.ts'

export type WordsKind = 'premise' | 'blurb' | 'short' | 'back' | 'art-prompt' | 'bio'
export type ChoiceKind = 'tagline' | 'keywords' | 'categories'
export type KitKind =
  | 'hooks'
  | 'ad-amazon'
  | 'ad-facebook'
  | 'ad-bookbub'
  | 'post-short'
  | 'post-instagram'
  | 'post-video'
  | 'newsletter'
  | 'arc-invite'
  | 'review-ask'
  | 'press'
  | 'interview'
export type DraftKind = WordsKind | ChoiceKind | KitKind

export interface DraftExtra {
  /** 'art-prompt': the chapter, from 1. */
  chapter?: number
  /** The list of chapters that it was chosen in, as `pub.manuscript` named it. */
  list?: string
  /** 'categories': headings to choose among when the title's own words find too few. */
  candidates?: string[]
  /** 'bio': in place of the record's notes. */
  notes?: string
}

/** A list piece of the kit comes a line each; any other piece names the `gaps` that are still to be filled in. */
export interface DraftedText {
  ok: true
  text: string
  gaps?: string[]
  options?: undefined
}

/** `genre`, with 'categories', is the one worked out for a title that names none, else ''. */
export interface DraftedChoice {
  ok: true
  options: string[]
  genre?: string
  text?: undefined
}

/** Besides the writer's codes, 'nothing': there is nothing to draft from yet. */
export type Drafted = DraftedText | DraftedChoice | WriterFailure | Refusal

export interface Draft {
  record: BookRecord
  /** How the book opens; '' when that can't be had. */
  opening: string
  extra: Record<string, unknown>
  ask(system: string, user: string, question: Pick<Question, 'max' | 'temperature' | 'ms'>): Promise<WriterAnswer>
  /** A chapter's text, counted from 1; '' when it can't be had. */
  chapter(n: number): Promise<string>
}

export const nothingUsable = () => refusal('The AI gave nothing usable. Try again.', 'empty')

/** An answer that was all preface leaves no words, and none must not be offered in place of the person's own. */
export const draftedText = (text: string): Drafted => (text ? { ok: true, text } : nothingUsable())
