export * from './hardware-rate.ts'
export * from './hardware-read.ts'
export * from './hardware-verdict.ts'
