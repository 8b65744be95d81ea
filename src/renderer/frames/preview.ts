// Shows the character named by "src" for a picker. With "snap=1" it also posts one still of it.
import { isCharacterArt } from '../../shared/character/catalog.ts'
import { createFigure } from './figure/figure.ts'
import { postToHost } from './host.ts'
import { takeStill } from './still.ts'

/** Filter functions with numbers. A "url(…)" can't name an address with these characters. */
const TINT = /^[a-z\d().%\s-]+$/i

async function show(query: URLSearchParams): Promise<void> {
  const src = query.get('src')
  if (!isCharacterArt(src)) return
  const { svg } = createFigure(document.body, src)
  const tint = query.get('tint') ?? ''
  if (TINT.test(tint)) document.body.style.filter = tint
  const still = query.get('snap') === '1' && (await takeStill(svg))
  if (still) postToHost({ type: 'jarn-rive-snap', src, ...still })
}

show(new URLSearchParams(location.search)).catch((error) => console.warn('[jarn-rive] snap failed', error))
