import { perDocument } from '../../kernel/per-document.ts'

type Rgb = readonly [red: number, green: number, blue: number]

/** The red, green and blue of a CSS colour, or nothing for any other text. */
function channels(color: string): Rgb | undefined {
  if (!CSS.supports('color', color)) return undefined
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.fillStyle = color
  context.fillRect(0, 0, 1, 1)
  const [red, green, blue] = context.getImageData(0, 0, 1, 1).data
  return [red!, green!, blue!]
}

const readMetas = (doc: Document) =>
  [...doc.querySelectorAll<HTMLMetaElement>('meta[name="theme-color"]')].map((el) => ({
    el,
    content: el.content,
    rgb: channels(el.content),
  }))

/** Every sheet that darkens the colours now, with how dark it makes them. */
const shades = perDocument(() => ({
  bySheet: new Map<object, number>(),
  metas: [] as ReturnType<typeof readMetas>,
}))

interface ThemeColorDim {
  /** Lays a black over the colours, with an alpha from 0 to 1. */
  write(alpha: number): void
  restore(): void
}

/** Darkens the page's theme colours for a sheet. */
export function dimThemeColor(doc: Document): ThemeColorDim {
  const record = shades(doc)
  const sheet = {}

  function write(alpha: number) {
    const shade = Math.round(alpha * 100) / 100
    if (shade === (record.bySheet.get(sheet) ?? 0)) return
    if (record.bySheet.size === 0) record.metas = readMetas(doc)
    if (shade > 0) record.bySheet.set(sheet, shade)
    else record.bySheet.delete(sheet)
    const light = [...record.bySheet.values()].reduce((left, each) => left * (1 - each), 1)
    for (const { el, content, rgb } of record.metas)
      if (rgb)
        el.content = light === 1 ? content : `rgb(${rgb.map((each) => Math.round(each * light)).join(' ')})`
  }
  return { write, restore: () => write(0) }
}
