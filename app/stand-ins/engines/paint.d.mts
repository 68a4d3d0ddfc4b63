/** A PNG file. */
export function paint(picture: { width: number; height: number; prompt: string; seed: number }, says?: string): Buffer
