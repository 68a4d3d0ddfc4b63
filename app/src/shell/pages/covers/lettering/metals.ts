import { QFTitleArt } from '../../../covers/title-art/index.ts'
import { swatch } from '../controls.ts'

const nameOf = (metal: string) => (metal === 'rose' ? 'Rose gold' : metal[0].toUpperCase() + metal.slice(1))

export const metalSwatches = (chosen: string | undefined, choose: (metal: string) => void) =>
  QFTitleArt.METAL_NAMES.map(metal => {
    const stops = QFTitleArt.METALS[metal].map(([offset, colour]) => `${colour} ${Math.round(offset * 100)}%`)
    return swatch(nameOf(metal), `linear-gradient(${stops.join(', ')})`, metal === chosen, () => choose(metal))
  })
