// The window's page around this frame. Other frames can post here too, and are not heard.

import type { FromFrame, ToFrame } from '../messages.ts'

const windowOrigin = `${location.protocol}//${location.host.replace(/^[^.]*\./, '')}`

export const tellWindow = (message: FromFrame) => parent.postMessage(message, windowOrigin)

export function hearWindow(listener: (message: ToFrame) => void) {
  addEventListener('message', ({ source, origin, data }) => {
    if (source === parent && origin === windowOrigin) listener(data)
  })
}
