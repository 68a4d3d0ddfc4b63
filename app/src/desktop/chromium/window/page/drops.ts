import { copyFiles } from './copying.ts'
import { filesOf } from './dropped-files.ts'
import type { Link } from './link.ts'
import { placeIn } from './pointer.ts'
import type { Target, Windows } from './windows.ts'

/** Files and text dropped on a page reach it; dropped anywhere else, they never make the browser leave. */
export function followDrops(windows: Windows, link: Link) {
  let over: Target | null = null
  const send = (target: Target, event: DragEvent, action: 'over' | 'leave' | 'drop', files: string, text: string) => {
    link.send({
      type: 'input',
      view: target.view.id,
      input: { type: 'drop', action, ...placeIn(target, event), files, text },
    })
  }
  const hasFiles = (event: DragEvent) => event.dataTransfer?.types.includes('Files') ?? false

  window.addEventListener('dragover', event => {
    event.preventDefault()
    const target = windows.at(event.target)
    if (over && over.view.id !== target?.view.id) send(over, event, 'leave', '', '')
    over = target
    if (event.dataTransfer) event.dataTransfer.dropEffect = target ? 'copy' : 'none'
    // Browsers name what is dragged only once it is dropped.
    if (target) send(target, event, 'over', hasFiles(event) ? 'some' : '', hasFiles(event) ? '' : ' ')
  })
  window.addEventListener('dragleave', event => {
    if (event.relatedTarget || !over) return
    send(over, event, 'leave', '', '')
    over = null
  })
  window.addEventListener('drop', async event => {
    event.preventDefault()
    const target = windows.at(event.target)
    const data = event.dataTransfer
    over = null
    if (!target || !data) return
    if (!hasFiles(event)) return send(target, event, 'drop', '', data.getData('text/plain'))
    const copied = await copyFiles(await filesOf(data))
    send(target, event, copied ? 'drop' : 'leave', copied?.drop ?? '', '')
  })
}
