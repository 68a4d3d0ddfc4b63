import { QF } from '../../lib.ts'

/** To the list of titles, whose Back then leads where the desk's did before it: never to the title that was left. */
export const leaveForList = () => QF.go({ page: 'publish' })
