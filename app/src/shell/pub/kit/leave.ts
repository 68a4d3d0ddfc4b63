import { QF } from '../../lib.ts'

/** To the list of titles, whose Back then leads where the desk's did before it: never to the title that was left. */
export function leaveForList() {
  const { back } = QF.S.route
  const fromList = back?.page === 'publish' && !back.id
  QF.go({ page: 'publish', back: fromList ? back.back : back, _back: true })
}
