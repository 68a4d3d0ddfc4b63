export { blended, type Comparison, compare, justASound, type Misheard } from './compare.ts'
export { diffWords } from './diff.ts'
export {
  better,
  type Flag,
  lifted,
  type Measurement,
  problems,
  type Rank,
  type Row,
  RULES,
  rank,
  spokenLength,
  type VoiceStats,
  voiceStats,
} from './judge.ts'
export { isSound } from './lists.ts'
export { type Misread, misreads, type TakeHeard } from './misreads.ts'
export { words } from './spoken-words.ts'
