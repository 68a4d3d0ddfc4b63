// The one table of what the audiobook page may ask (`xa:call`) and what it hears (`xa:event`). Each group of requests
// adds its rows from the file that answers them, so the page's calls are checked against the handlers:
//
//   declare module '../table.ts' {
//     interface AudioApi { 'project.get': (id: string) => ProjectView }
//     interface AudioEvents { job: JobNews }
//   }
//
// The shell's table (main/context.ts) is another one: the two never mix.

// biome-ignore lint/suspicious/noEmptyInterface: every group adds its own
export interface AudioApi {}

// biome-ignore lint/suspicious/noEmptyInterface: every group adds its own
export interface AudioEvents {}

export type AudioAnswer<Method extends keyof AudioApi> = Awaited<ReturnType<AudioApi[Method]>>
