import { parentPort } from 'node:worker_threads'
import { htmlToText } from '../import/textform.ts'
import { readList } from './lists.ts'
import { look } from './look.ts'
import { readPage } from './page.ts'

const TASKS = { page: readPage, list: readList, look, text: (html: string) => htmlToText(html) }

export type Tasks = typeof TASKS
export type TaskName = keyof Tasks
export interface Task<Name extends TaskName = TaskName> {
  name: Name
  args: Parameters<Tasks[Name]>
}
export type Report = { answer: unknown } | { fault: string }

parentPort?.on('message', ({ name, args }: Task) => {
  let report: Report
  try {
    report = { answer: (TASKS[name] as (...args: unknown[]) => unknown)(...args) }
  } catch (error) {
    report = { fault: String(error) }
  }
  parentPort?.postMessage(report)
})
