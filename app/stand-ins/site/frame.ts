import { page } from './http.ts'
import type { Session } from './people.ts'

const RAIL = `<nav class="v3-nav" aria-label="Places">
<a href="/dashboard/">Dashboard</a><a href="/dashboard/projects.php">My books</a><a href="/dashboard/account.php">Account</a>
</nav>`

const beside =
  (rail: string) =>
  (title: string, main: string, { csrf }: Pick<Session, 'csrf'>, head = '') =>
    page(`${title} | Xandrel Text`, `${rail}<main id="v3Main">${main}</main>`, { csrf, head, kind: 'xt-app-shell' })

/** A page of the writing site, with its places beside it. */
export const sitePage = beside(RAIL)
/** A page of the manga studio, which has no such list. */
export const studioPage = beside('')
