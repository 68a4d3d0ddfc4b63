/** A path for a shell script. */
export const quoted = (path: string) => `'${path.replaceAll("'", "'\\''")}'`
