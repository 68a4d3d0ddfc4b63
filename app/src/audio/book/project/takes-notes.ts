/** Whether a voice engine reads each line with a note, so that the book's tone changes how a line sounds. */
export const takesNotes = (engine: string | null | undefined) =>
  engine === 'storyteller' || (engine ?? '').startsWith('service:openai')
