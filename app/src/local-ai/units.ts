/** Bytes in a GB and in a MiB, as every size of Local AI is counted. */
export const GB = 2 ** 30
export const MIB = 2 ** 20

/** One decimal, halves up: the form in which sizes are kept and compared. */
export const oneDecimal = (n: number) => Math.round(n * 10) / 10

/** Bytes in GB with one decimal. */
export const gb = (bytes: number) => oneDecimal(bytes / GB)
