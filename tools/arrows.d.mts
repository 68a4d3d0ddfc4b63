export function wrong(file: string, from: string, isType: boolean): string
