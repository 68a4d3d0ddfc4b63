// The page has no first run and no sign-in of its own: it hands the person over to the suite's.

import { A } from '../kit/lib.ts'

declare module '../kit/lib.ts' {
  interface Members {
    welcome: typeof welcome
  }
}

const welcome = {
  open: () => void A.shell('ai'),
  /** The account as it is now, not once the person has signed in: that comes as an `account` event. Null on a failure. */
  async signIn() {
    const account = await A.call('account.login').catch(() => null)
    if (account) A.state.account = account
    return account
  },
}

A.welcome = welcome
