/** Functions that are told together, each for as long as its element is on the page. */
export function followers<Told extends unknown[] = []>() {
  let all: { element: Element; run(...told: Told): unknown }[] = []
  const onPage = () => all.filter(({ element }) => element.isConnected)
  return {
    add: (element: Element, run: (...told: Told) => unknown) => void all.push({ element, run }),
    any: () => onPage().length > 0,
    tell(...told: Told) {
      all = onPage()
      for (const { run } of all) run(...told)
    },
  }
}
