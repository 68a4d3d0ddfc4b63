import type { Context } from '../context.ts'

/** What lies behind every page until it is drawn. */
export const pageColor = (ctx: Context) => (ctx.desktop.theme.isDark() ? '#141413' : '#fcfbf9')

/** The audiobook page is to be seen behind one of the shell's sheets. */
export const showsThrough = ({ covered, studio }: Context) => covered && studio === 'audio'

export const shellColor = (ctx: Context) => (showsThrough(ctx) ? '#00000000' : pageColor(ctx))

/** The title bar's buttons, where the system draws them over the page. */
export const buttonColors = (ctx: Context) =>
  ({ background: '#00000000', symbols: ctx.desktop.theme.isDark() ? '#f1f0ed' : '#1a1a18' }) as const
