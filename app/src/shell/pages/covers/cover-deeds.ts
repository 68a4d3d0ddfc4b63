// What is done with a cover from any list of them.

import { refusal, WENT_WRONG } from '../../../common/result.ts'
import { speak } from '../../kit/spoken.ts'
import { QF } from '../../lib.ts'

interface Named {
  id: string
  title: string
}

/** After a question; answers false when the person keeps it. */
export async function deleteCover({ id, title }: Named) {
  const sure = await QF.sheet({
    title: 'Delete this cover?',
    text: `“${title}” goes to the computer’s bin, with its artwork.`,
    buttons: [
      { label: 'Cancel', value: false },
      { label: 'Delete', kind: 'danger', value: true },
    ],
  })
  if (!sure) return false
  const answer = await QF.call('covers.remove', id).catch(() => refusal(WENT_WRONG))
  if ('error' in answer && answer.error) QF.toast(answer.error)
  // The keyboard goes to the next cover, which may well have the same title.
  if (answer.ok) {
    speak(`“${title}” is deleted.`)
    QF.sharedMap().then(
      shared =>
        shared?.[`cover:${id}`]?.removed === false &&
        QF.toast(`The shared page of “${title}” stays up. You can end it under “Public page”.`, 9000),
      () => {},
    )
  }
  return true
}

export async function copyCover({ id }: Pick<Named, 'id'>) {
  const answer = await QF.call('covers.duplicate', id).catch(() => refusal(WENT_WRONG))
  if (!answer.ok) QF.toast(answer.error)
}
