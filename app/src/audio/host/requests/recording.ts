// The recording queue, the takes it makes, and the author's check of them.

import type { ChapterView, FixRequest, FixResult } from '../../studio/types.ts'
import { withMedia } from '../media.ts'
import type { WithMedia } from '../table.ts'
import type { Booted } from '../types.ts'
import { type Group, type Media, media, type Plain } from './forward.ts'

declare module '../table.ts' {
  interface AudioApi {
    'record.start': Plain<'record'>
    'record.queue': Media<'queue'>
    'record.pause': Media<'pause'>
    'record.resume': Media<'resume'>
    'record.stop': Media<'stop'>
    'record.retry': Media<'retry'>
    'record.estimate': Plain<'estimate'>
    'record.estimates': Plain<'estimates'>
    'review.state': Plain<'reviewState'>
    'review.mode': Plain<'reviewMode'>
    'review.ok': Plain<'reviewOk'>
    'review.trust': Plain<'trustListenBack'>
    'review.note': Plain<'reviewNote'>
    'proof.mark': Media<'markLine'>
    'proof.heard': Plain<'heardLines'>
    'proof.settle': Plain<'settleFlags'>
    'proof.redo': Plain<'redoFlagged'>
    'take.choose': Media<'chooseTake'>
    'take.okay': Media<'okayLine'>
    'line.style': Media<'lineStyle'>
    'line.say': Media<'lineSay'>
    'line.fix': (request: FixRequest) => Omit<FixResult, 'chapter'> & { chapter: WithMedia<ChapterView> }
  }
}

export const recordingRequests = ({ studio }: Booted) =>
  ({
    'record.start': request => studio.record(request),
    'record.queue': () => media(studio.queue()),
    'record.pause': () => media(studio.pause()),
    'record.resume': () => media(studio.resume()),
    'record.stop': jobId => media(studio.stop(jobId)),
    'record.retry': jobId => media(studio.retry(jobId)),
    'record.estimate': pid => studio.estimate(pid),
    'record.estimates': pid => studio.estimates(pid),
    'review.state': pid => studio.reviewState(pid),
    'review.mode': (pid, mode) => studio.reviewMode(pid, mode),
    'review.ok': (pid, cid) => studio.reviewOk(pid, cid),
    'review.trust': pid => studio.trustListenBack(pid),
    'review.note': request => studio.reviewNote(request ?? {}),
    'proof.mark': (pid, cid, lineId, on, note) => media(studio.markLine(pid, cid, lineId, on, note)),
    'proof.heard': (pid, cid, lineIds) => studio.heardLines(pid, cid, lineIds),
    'proof.settle': pid => studio.settleFlags(pid),
    'proof.redo': pid => studio.redoFlagged(pid),
    'take.choose': (pid, cid, lineId, take) => media(studio.chooseTake(pid, cid, lineId, take)),
    'take.okay': (pid, cid, lineId) => media(studio.okayLine(pid, cid, lineId)),
    'line.style': (pid, cid, lineId, style, locked) => media(studio.lineStyle(pid, cid, lineId, style, locked)),
    'line.say': (pid, cid, lineId, text) => media(studio.lineSay(pid, cid, lineId, text)),
    async 'line.fix'(request) {
      const fixed = await studio.fixLines(request ?? {})
      return { ...fixed, chapter: withMedia(fixed.chapter) }
    },
  }) satisfies Group
