import koffi from 'koffi'

// Prototypes name these, so whoever declares one imports this file.
koffi.struct('Point', { x: 'int32_t', y: 'int32_t' })
koffi.struct('Rect', { left: 'int32_t', top: 'int32_t', right: 'int32_t', bottom: 'int32_t' })

/** In pixels, as are the sides of a `Rect`. */
export interface Point {
  x: number
  y: number
}

export interface Rect {
  left: number
  top: number
  right: number
  bottom: number
}
