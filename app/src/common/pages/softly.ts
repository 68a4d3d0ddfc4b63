// A blur that every browser paints: Safari's canvas has no filter.

type Pen = CanvasRenderingContext2D

/** A mean takes in so many pixels to each side. Three of them, one after the other, are as soft as a filter of `SOFT`. */
const REACH = 2
const SOFT = 2.5
/** What lies beyond the canvas shines in, too. */
const BORDER = 3 * REACH

function soften(pen: Pen) {
  const { width, height } = pen.canvas
  const image = pen.getImageData(0, 0, width, height)
  const { data } = image
  // What can't be seen has no colour to give.
  const parts = new Float32Array(data).map((part, at) => (at % 4 === 3 ? part : part * data[at | 3]))
  const [across, down] = [4, 4 * width]
  for (const step of [across, across, across, down, down, down]) {
    const old = parts.slice()
    for (let at = REACH * step; at < old.length - REACH * step; at++) {
      let sum = 0
      for (let away = -REACH; away <= REACH; away++) sum += old[at + away * step]
      parts[at] = sum / (2 * REACH + 1)
    }
  }
  data.set(parts.map((part, at) => (at % 4 === 3 ? part : part / parts[at | 3])))
  pen.putImageData(image, 0, 0)
}

/** `deviation` is in the canvas's own pixels, as a filter's. */
export function softly(pen: Pen, deviation: number, paint: (pen: Pen) => void) {
  pen.save()
  if (Reflect.has(pen, 'filter')) {
    pen.filter = `blur(${deviation}px)`
    paint(pen)
  } else {
    const scale = SOFT / deviation
    const [width, height] = [pen.canvas.width, pen.canvas.height].map(side => Math.ceil(side * scale) + 2 * BORDER)
    const layer = new OffscreenCanvas(width, height).getContext('2d') as unknown as Pen
    const toLayer = new DOMMatrix([scale, 0, 0, scale, BORDER, BORDER])
    layer.setTransform(toLayer.multiply(pen.getTransform()))
    Object.assign(layer, { imageSmoothingQuality: 'high', fillStyle: pen.fillStyle })
    paint(layer)
    soften(layer)
    pen.setTransform(toLayer.inverse())
    pen.drawImage(layer.canvas, 0, 0)
  }
  pen.restore()
}
