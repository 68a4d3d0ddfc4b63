/** Bundled as a data address. */
declare module '*.jpg' {
  const address: string
  export default address
}
