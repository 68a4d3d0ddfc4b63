// Stands in for the Python of the voice pack: whatever script it is given, it runs the stand-in voice server.
import { register } from 'tsx/esm/api'

register()
await import('./server.ts')
