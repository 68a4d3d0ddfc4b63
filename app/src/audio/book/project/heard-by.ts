// What a voice engine is told of how a line is to be said. The rest makes no other sound.

import { SERVICES } from '../../voice/engines.ts'

type Engine = string | null | undefined

/** Whether it reads each line with a note, so that the book's tone changes how a line sounds. */
export const takesNotes = (engine: Engine) => engine === 'storyteller' || (engine ?? '').startsWith('service:openai')

/** Whether it follows the person's own words on how a line is said. */
export const takesDirection = (engine: Engine) => takesNotes(engine) || engine === 'service:google'

export const takesSpeed = (engine: Engine) => !SERVICES.some(({ id, ownPace }) => ownPace && engine === `service:${id}`)

/** The book's speed as its voices are asked for it. */
export const askedSpeed = ({ engine, speed }: { engine: Engine; speed: number }) => (takesSpeed(engine) && speed) || 1
