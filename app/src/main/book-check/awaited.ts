// Already called while its module is not built yet. The module declares these itself when it lands, and this file goes.

export {}

declare module '../context.ts' {
  interface Context {
    bookCheck?: {
      /** Whom a Write book's brief names as its readers: their ages (0 when not said) and their English. */
      readers(
        bookId: string,
        options: { range: true },
      ): Promise<{ min: number; max: number; ya: boolean; english: 'uk' | 'us' | '' }>
      /** The oldest reader's age; 0 for a book for teenagers or adults. */
      readers(bookId: string): Promise<number>
      /** '' when the book has none. */
      brief(bookId: string): Promise<string>
    }
  }
}
