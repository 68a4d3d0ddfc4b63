import { recordOf } from '../../../common/values.ts'

/** Where somebody listens stays on this computer: the account's copy has none, and is as new as before. */
export const isPlace = (patch: unknown) => Object.keys(recordOf(patch)).join() === 'listen'
