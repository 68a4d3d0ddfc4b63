/** Arrows move along tabs and choices; Enter or Space takes the one reached. */
export function onArrow(event: KeyboardEvent) {
  const { role } = event.target as Element
  const upAndDown: Record<string, number> = role === 'radio' ? { ArrowUp: -1, ArrowDown: 1 } : {}
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key] ?? upAndDown[event.key]
  const row = (event.target as Element).closest?.('[role="tablist"], [role="radiogroup"]')
  // A field inside a choice keeps its arrows.
  if (!step || !row || (role !== 'tab' && role !== 'radio')) return
  const choices = [...row.querySelectorAll<HTMLElement>('[role="tab"], [role="radio"]')]
  const at = choices.indexOf(event.target as HTMLElement) + step
  event.preventDefault()
  choices.at(at % choices.length)?.focus()
}
