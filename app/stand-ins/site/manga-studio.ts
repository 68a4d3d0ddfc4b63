// The studio's page, for manga and for comics. assets/manga.ts brings it to life.

import { page } from './http.ts'
import type { Session } from './people.ts'

/**
 * Each pair is a label and its description, in working order. The place in this list becomes the
 * step's number, so moving a pair renumbers the steps.
 */
const STEPS = [
  ['Script', 'Plan the page'],
  ['Art', 'Draw the panels'],
  ['Letter', 'Add the words'],
]

/**
 * A `name` is for buttons whose label is only a sign, such as `‹`: it is what a screen reader says
 * and what the pointer shows. Without one, `&&` gives an empty string and both attributes are left
 * out.
 */
const button = (id: string, label: string, name = '') =>
  `<button type="button" id="${id}" class="btn btn-xt-ghost btn-sm"${name && ` aria-label="${name}" title="${name}"`}>${label}</button>`

const menuItem = (id: string, label: string) =>
  `<button type="button" id="${id}"><i class="bi"></i><span class="xt-mgc-studio-more__item-label">${label}</span></button>`

/**
 * `map` hands in the index from 0, while `data-step` and the number on show count from 1: Script
 * is 1, Art 2, Letter 3.
 */
const step = ([label, description]: string[], n: number) => `<li class="xt-mgc-workflow__item" role="presentation">
<button type="button" class="xt-mgc-workflow__step" role="tab" data-step="${n + 1}"><span class="xt-mgc-workflow__num">${n + 1}</span>
<span class="xt-mgc-workflow__label">${label}</span><span class="xt-mgc-workflow__desc">${description}</span></button></li>`

const style = (name: string) =>
  `<button type="button" class="ps-style__opt" data-format="${name.toLowerCase()}">${name}</button>`

/**
 * Put together once, when the module loads, and the same for every visitor. The helpers and
 * `STEPS` are constants, so they must stand above it. The items under More sit in a closed
 * `details`, and cannot be clicked by hand until it is opened.
 */
const BAR = `<header class="xt-mgc-studio-bar" id="xt-mgc-studio-bar">
<div class="ps-style" role="group" aria-label="Style">${['Manga', 'Comic', 'Webtoon'].map(style).join('')}</div>
<ol id="xt-mgc-workflow" role="tablist" aria-label="Steps">${STEPS.map(step).join('')}</ol>
${button('xt-mgc-export-wizard', 'Export')}
<details class="xt-mgc-studio-more"><summary aria-label="More" title="More">⋮</summary><div class="xt-mgc-studio-more__panel">
${menuItem('xt-mgc-new-project', 'New project')}${menuItem('ps-idea', 'Start from an idea')}
${menuItem('ps-download-xmanga', 'Save manga file…')}${menuItem('ps-dc-settings-item', 'Project settings…')}
${menuItem('ps-your-manga', 'Your manga')}
</div></details></header>`

/**
 * Much of this is empty or hidden on purpose: the panels, the status, the label of `ps-next` and
 * the address of the download link have no content in the markup. The ids are what a script can
 * find them by, so renaming one here means renaming it there too.
 */
const WORK = `<aside class="ps-side" aria-label="This page">
<input id="ps-dc-title" dir="auto" aria-label="Title" placeholder="Untitled" maxlength="200">
<div id="ps-panels"></div>
<p id="xt-mgc-status" role="status"></p>
<div id="ps-next-dock"><button type="button" id="ps-next" class="btn btn-xt-primary"></button></div>
</aside>
<div id="xt-mgc-canvas-stage-shell">
<div id="xt-mgc-canvas-stage" tabindex="0" role="group" aria-label="The page"><canvas id="ps-canvas"></canvas></div>
<div id="xt-mgc-export-ready-banner" hidden><span id="xt-mgc-export-ready-msg"></span>
<a id="xt-mgc-export-ready-link" class="btn btn-xt-ghost btn-sm">Download</a>${button('ps-dismiss', 'Dismiss')}</div>
<div id="xt-mgc-gen-overlay" hidden><p id="xt-mgc-gen-overlay-msg"></p>${button('xt-mgc-gen-cancel', 'Stop')}</div>
</div>`

/**
 * The page's number and the label of `ps-ai-mode` start empty. The arrows, `−` and `+` get spoken
 * names; the other buttons are named by their words.
 */
const STATUS = `<footer class="ps-status">
${button('xt-mgc-prev-page', '‹', 'Previous page')}<span id="ps-page"></span>${button('xt-mgc-next-page', '›', 'Next page')}
${button('xt-mgc-add-page', 'Add')}${button('xt-mgc-dup-page', 'Duplicate')}${button('xt-mgc-del-page', 'Delete')}
<span class="ps-space"></span>
${button('xt-mgc-zoom-out', '−', 'Zoom out')}${button('xt-mgc-fit-canvas', 'Fit')}${button('xt-mgc-zoom-in', '+', 'Zoom in')}
<button type="button" id="ps-ai-mode" class="btn btn-xt-ghost btn-sm xm-ai-btn"></button>${button('xt-mgc-cloud-save', 'Save')}
</footer>`

/** Closes with the value 'yes' when its main button is pressed. */
const dialog = (id: string, title: string, inner: string, yes: string, no = 'Cancel') =>
  `<dialog id="${id}" aria-label="${title}"><form method="dialog"><h2>${title}</h2>${inner}<div class="ps-buttons">
<button class="btn btn-xt-primary" value="yes">${yes}</button>${no && `<button class="btn btn-xt-ghost" formnovalidate>${no}</button>`}
</div></form></dialog>`

/**
 * The label wraps its box, so a click on the words ticks it too and no `for` is needed.
 */
const choice = (id: string, label: string) =>
  `<label class="ps-choice"><input type="checkbox" id="${id}">${label}</label>`

/**
 * Leaving out the last argument of `dialog` gives a Cancel button; an empty string gives none, for
 * dialogs with nothing to take back. Cancel skips the form's checks: otherwise the required idea
 * in `xt-brf` would hold the dialog open while it is empty. The radio buttons of `ps-export` share
 * one name, so just one kind is chosen, PNG at first. `ps-question` is empty until a question is
 * put into it.
 */
const DIALOGS = [
  dialog(
    'xt-brf',
    'Start from an idea',
    `<p>Xandrel Manga plans a page from it. This local copy of the site is a small stand-in for the studio.</p>
<textarea id="xt-brf-text" dir="auto" rows="5" aria-label="Idea" required></textarea>
<input id="xt-brf-title" dir="auto" aria-label="Title" placeholder="Title (optional)" maxlength="200">`,
    'Plan the page',
  ),
  dialog(
    'ps-export',
    'Export',
    `<label class="ps-choice"><input type="radio" name="kind" value="png" checked>This page as a picture (PNG)</label>
<label class="ps-choice"><input type="radio" name="kind" value="pdf">All pages for print, 6 × 9 in (PDF)</label>
<label class="ps-choice"><input type="radio" name="kind" value="cbz">All pages as a comic book (CBZ)</label>
<label class="ps-choice"><input type="radio" name="kind" value="social">This page for a post
<select id="xt-mgc-social-preset" aria-label="Shape"><option value="instagram">Square</option>
<option value="story">Story</option><option value="twitter">Wide</option></select></label>`,
    'Export',
  ),
  dialog('ps-settings', 'Project settings', choice('ps-backwards', 'Read from right to left'), 'Done', ''),
  dialog('ps-options', 'Studio options', choice('ps-asks', 'Ask before deleting a page'), 'Done', ''),
  dialog(
    'ps-together',
    'Make it together',
    '<p>Here the studio invites people to a comic. This local copy of the site is a small stand-in and invites nobody.</p>',
    'Done',
    '',
  ),
  dialog(
    'ps-publish',
    'Manga gallery',
    '<p>Here the studio puts a comic into the gallery. This local copy of the site is a small stand-in and shows none.</p>',
    'Done',
    '',
  ),
  dialog('xt-mgc-confirm', 'Are you sure?', '<p id="ps-question"></p>', 'Go on'),
].join('\n')

/**
 * Also goes into the head of the dashboard, the gallery, support and the shared comic, so that
 * they look like the studio.
 */
export const MANGA_SHEET = '<link rel="stylesheet" href="/assets/css/manga.css">'

/**
 * Both studios are the same markup; only the title and `data-studio` differ. `data-xt-logged-in`
 * can be fixed at 1 because both routes come through `forVisitors`, which sends everybody else to
 * sign in. The script is deferred: it runs when the whole page has been read, so the elements
 * above are there for it.
 */
export const studio = (isComic: boolean, { csrf }: Session) =>
  page(
    `${isComic ? 'Comic' : 'Manga'} studio | Xandrel Text`,
    `<main id="xtMangaCreator" class="xt-tool-panel--mgc" data-xt-logged-in="1" data-studio="${isComic ? 'comic' : 'manga'}">
${BAR}${WORK}${STATUS}${DIALOGS}</main><div id="xt-toast-stack" role="status"></div>`,
    { csrf, kind: 'xt-app-shell', head: `${MANGA_SHEET}<script defer src="/assets/js/manga.js"></script>` },
  )
