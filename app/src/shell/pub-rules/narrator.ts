/** The name that a store wants for an AI voice, from a label such as `Narrator: “AI voice”`; '' when it names none. */
export function nameOffered(label: string, narrator: string) {
  if (!/^Narrator[^:“]*:/.test(label)) return ''
  const names = [...label.matchAll(/“([^”]+)”/g)].map(([, name]) => name)
  const name = names.find(one => /unspecified/i.test(one)) ?? names[0] ?? ''
  if (!name.includes('[Name]')) return name
  return narrator && name.replace('[Name]', () => narrator)
}
