// Asking the host and hearing it. Names, arguments and answers are checked against its table.

import { isCancelled, messageOf } from '../../../common/errors.ts'
import type { AudioAnswer, AudioApi, AudioBridge, AudioEvents } from '../../host/table.ts'
import { cleanError } from './failure.ts'
import { toast } from './toast.ts'

declare global {
  const xa: AudioBridge
}

/** Fails with a `RequestError`, and shows nothing. */
export const call: AudioBridge['call'] = (method, ...args) =>
  xa.call(method, ...args).catch(failure => Promise.reject(cleanError(failure)))

/** The failure's sentence as a bad toast; nothing for a Stop. */
export function showFailure(error: unknown, ms?: number) {
  if (!isCancelled(error)) toast(messageOf(error), 'bad', ms)
  return null
}

/** `A.try`: a failure is shown, and answered with null. */
export const attempt = <Method extends keyof AudioApi>(
  method: Method,
  ...args: Parameters<AudioApi[Method]>
): Promise<AudioAnswer<Method> | null> => call(method, ...args).catch(error => showFailure(error))

/** Answers the function that ends the listening. */
export const on: AudioBridge['on'] = (channel, listener) => xa.on(channel, listener)

/** Hears a channel until the first message after the element has left the page. */
export function whileShown<Channel extends keyof AudioEvents>(
  element: Element,
  channel: Channel,
  listener: (payload: AudioEvents[Channel]) => void,
) {
  const end = on(channel, payload => (element.isConnected ? listener(payload) : end()))
  return end
}
