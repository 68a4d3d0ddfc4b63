import type { Theme } from '../types.ts'
import { createEvents } from './events.ts'

export function createTheme(log: (error: unknown) => void, onDark: (dark: boolean) => void) {
  const events = createEvents<{ updated: [] }>(log)
  let source: 'light' | 'dark' | 'system' = 'system'
  let systemDark = false
  const isDark = () => (source === 'system' ? systemDark : source === 'dark')
  const theme: Theme = {
    on: events.on,
    once: events.once,
    isDark,
    set(next) {
      source = next
      onDark(isDark())
      events.emit('updated')
    },
  }
  return {
    theme,
    setSystemDark(dark: boolean) {
      if (dark === systemDark) return
      systemDark = dark
      if (source !== 'system') return
      onDark(dark)
      events.emit('updated')
    },
  }
}
