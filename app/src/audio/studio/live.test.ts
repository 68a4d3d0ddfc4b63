import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { picker } from '../../../stand-ins/engines/answers/question.ts'
import { tagOf } from '../../../stand-ins/voice/take-file.ts'
import { sleep } from '../../common/time.ts'
import { stories } from '../book/cast/stories.fixture.ts'
import { Project } from '../book/project/project.ts'
import type { Line } from '../book/project/records.ts'
import { segmentsOf } from '../book/speech/segment.ts'
import { PLAIN, testStudio } from './each-test.fixture.ts'

const STEPS = 70

test.each(['one', 'two', 'three'])(
  'edits, scans, saves and a recording in random order lose nothing (seed %s)',
  async seed => {
    const pick = picker(seed)
    const { studio, book, idle, news } = testStudio()
    const texts = stories.map(({ text }) => text.trim().split('\n\n').slice(0, 10).join('\n\n'))
    const { pid, cids, dir } = await book(texts, { ...PLAIN, mode: 'cast' })
    const live = studio.project(pid)
    // An AI of the person's own key, which may work beside the voices.
    studio.textAi.route = () => 'key:stand-in'
    studio.textAi.viaKey = () => sleep(15).then(() => '{}')

    /** The text as the edits leave it, and every take that was told of, by its line. */
    const written = new Map(cids.map(cid => [cid, [...live.chapter(cid).paragraphs]]))
    const taken = new Map<string, Set<number>>()
    const linesOf = (project: Project) => project.data.chapters.flatMap(({ id }) => project.chapter(id).lines)
    studio.on('line', ({ cid, lineId }) => {
      const { takes } = live.chapter(cid).lines.find(({ id }) => id === lineId) as Line
      taken.set(lineId, new Set([...(taken.get(lineId) ?? []), ...takes.map(({ n }) => n)]))
    })

    const background: Promise<unknown>[] = []
    const steps: ((cid: string, n: number) => unknown)[] = [
      async (cid, n) => {
        const paragraphs = written.get(cid) ?? []
        const pi = pick([...paragraphs.keys()])
        const now = [`The bell rang ${n} times over the water.`, paragraphs[pi]]
        await studio.editParagraph(pid, cid, pi, now.join('\n\n'))
        paragraphs.splice(pi, 1, ...now)
      },
      async (cid, n) => {
        const line = pick(live.chapter(cid).lines.filter(({ text, refs }) => written.get(cid)?.[refs[0].para] === text))
        const text = `Somebody wrote sentence ${n} anew that night.`
        const { para } = line.refs[0]
        // A scan may have cut the line away since it was picked.
        await studio.editLine(pid, cid, line.id, text).then(
          () => written.get(cid)?.splice(para, 1, text),
          error => expect(error.message).toBe('That sentence is gone.'),
        )
      },
      cid => studio.record({ pid, cid }),
      () => background.push(studio.scanCast(pid, { fresh: true })),
      (_, n) => background.push(studio.pronounceSet(pid, 'Grant', n % 2 ? 'Grahnt' : '')),
      cid => studio.moveChapter(pid, cid, pick([0, 1, 2])),
      () => background.push(studio.snapshot(pid)),
      (_, n) => {
        live.data.library = { savedAt: n }
        live.saveQuietly()
      },
    ]
    for (let n = 0; n < STEPS; n++) {
      await pick(steps)(pick(cids), n)
      await sleep(pick([0, 0, 5, 25]))
    }
    await Promise.all(background)
    await idle()

    // What the next start would find.
    const stored = Project.open(dir)
    expect(news.record.filter(({ type }) => type === 'error')).toEqual([])
    expect(new Map(cids.map(cid => [cid, stored.chapter(cid).paragraphs]))).toEqual(written)
    const lettersOf = (all: { text: string }[]) =>
      all
        .map(({ text }) => text)
        .join('')
        .replace(/\s/g, '')
    for (const cid of cids) {
      const chapter = stored.chapter(cid)
      // A cast doesn't read out the names before a play's speeches.
      const toRead = chapter.paragraphs.flatMap(segmentsOf).filter(({ kind }) => kind !== 'label')
      expect(lettersOf(chapter.lines)).toBe(lettersOf(toRead))
      for (const line of chapter.lines) {
        expect(new Set(line.takes.map(({ n }) => n))).toEqual(taken.get(line.id) ?? new Set())
        const file = stored.currentFile(chapter, line)
        if (file) expect(existsSync(file)).toBe(true)
        if (file && line.status !== 'stale') expect(tagOf(file)?.heard).toBe(line.spoken)
      }
    }
    expect(linesOf(stored).filter(({ takes }) => takes.length).length).toBeGreaterThan(20)
    expect(linesOf(stored)).toEqual(JSON.parse(JSON.stringify(linesOf(live))))
    // Nothing that is remembered of a chapter went stale either.
    const { stats } = await studio.update(pid, { settings: { pace: 'brisk' } })
    const counted = stored.stats(null, await studio.paceFactors(pid))
    expect(stats).toEqual({ ...counted, seconds: expect.closeTo(counted.seconds) })
  },
)
