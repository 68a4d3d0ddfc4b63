import icons from './icons.json' with { type: 'json' }

/** Icon name → outline on a 256-unit grid. Every name has a solid drawing too, under the same name with ":fill". */
export const QF_ICONS: ReadonlyMap<string, string> = new Map(Object.entries(icons))
