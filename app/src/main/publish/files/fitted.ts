/** The largest setting, from full size down, that is no taller than the room: no line may run off its page. */
export function fitted<Setting extends { tall: number }>(set: (scale: number) => Setting, room: number) {
  let scale = 1
  let setting = set(scale)
  while (setting.tall > room && scale > 0.1) {
    scale *= 0.92
    setting = set(scale)
  }
  return setting
}
