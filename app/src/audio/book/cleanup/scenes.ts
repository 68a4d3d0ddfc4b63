/** A line that only marks a scene break: a few stars, dashes or the like. */
export const SCENE_RX = /^\s*(?:(?:[*∗＊•·◇◆~#=+—–-]\s*){1,7}|⁂\s*|§\s*)$/

/** Takes the scene-break lines out; `scenes` are the indexes of the paragraphs that start a new scene. */
export function sceneBreaks(paragraphs: readonly string[]) {
  const kept: string[] = []
  const scenes: number[] = []
  for (const paragraph of paragraphs) {
    if (!SCENE_RX.test(paragraph)) kept.push(paragraph)
    else if (kept.length && scenes.at(-1) !== kept.length) scenes.push(kept.length)
  }
  if (scenes.at(-1) === kept.length) scenes.pop()
  return { paragraphs: kept, scenes }
}
