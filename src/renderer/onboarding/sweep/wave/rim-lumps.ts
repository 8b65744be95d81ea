/** The brighter lumps that drift along the rim. */
export const LUMPS = 7

const noise = (i: number, factor: number, offset: number) => {
  const value = Math.sin(i * factor + offset) * 43758.5453
  return value - Math.floor(value)
}

/** The length of the edge of a rounded rectangle. */
export function perimeterOf(width: number, height: number, cornerRadius: number): number {
  const straight = Math.max(width / 2 - cornerRadius, 0) + Math.max(height / 2 - cornerRadius, 0)
  return 4 * (straight + (Math.PI / 2) * cornerRadius)
}

/** Writes the position, the length and the brightness of each lump. Positions may lie beyond the perimeter. */
export function rimLumps(time: number, perimeter: number, pulse: number, out: Float32Array): void {
  for (let i = 0; i < LUMPS; i += 1) {
    const a = noise(i, 12.9898, 1.3)
    const b = noise(i, 78.233, 4.1)
    const c = noise(i, 39.425, 2.7)
    const breath = (0.25 + 0.3 * pulse) * Math.sin(time * (1.1 + 1.2 * a) * (1 + pulse) + 2.4 * i)
    out[3 * i] = (perimeter * (i + 0.35 * a)) / LUMPS + time * (-22 + 44 * b) * (1 + 2 * pulse)
    out[3 * i + 1] = (perimeter / LUMPS) * (0.2 + 0.25 * c)
    out[3 * i + 2] = (0.2 + 2.6 * b) * (1 + breath)
  }
}
