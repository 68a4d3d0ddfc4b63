// The pages that belong to no studio. Those of the Write and Manga workspaces have files of their own.

import { sitePage } from './frame.ts'
import { type Answer, type Ask, escapeHtml, page, type Routes, redirect } from './http.ts'
import type { Person, Session } from './people.ts'
import type { Services } from './services.ts'

/** A page for signed-in people; anybody else is sent to sign in. */
export const forVisitors =
  (
    { people }: Pick<Services, 'people'>,
    work: (person: Person, ask: Ask, session: Session) => Answer | Promise<Answer>,
  ) =>
  (ask: Ask) => {
    const person = people.visitor(ask)
    return person ? work(person, ask, people.sessionOf(ask)!) : redirect('/login')
  }

export function pages(services: Services): Routes {
  return {
    'GET /dashboard/account.php': forVisitors(services, (person, _ask, session) =>
      sitePage(
        'Account',
        `<section class="narrow"><h1>${escapeHtml(person.name)}</h1><p>${escapeHtml(person.email)}</p>
<p><a href="/dashboard/projects.php">My books</a></p></section>`,
        session,
      ),
    ),
    'GET /terms': () => page('Terms', '<h1>Terms</h1><p>These are the terms of a stand-in.</p>'),
    'GET /privacy': () => page('Privacy', '<h1>Privacy</h1><p>Nothing leaves this computer.</p>'),
    'GET /forgot-password': () => page('Forgotten password', '<h1>Forgotten password</h1>'),
  }
}
