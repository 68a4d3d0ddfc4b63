/**
 * Gives every module path under `hyphen/` the same default export type.
 */
declare module 'hyphen/*' {
  const language: { hyphenateSync(text: string, options?: { hyphenChar?: string; minWordLength?: number }): string }
  export default language
}
