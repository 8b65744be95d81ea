/*
 * Paints the background images of one box onto a canvas, following the CSS rules for size,
 * position and repeat. The comma lists of the style are split and matched up by index, and each
 * image becomes a layer. A layer works out the size of one tile, places it in the area, and then
 * draws the tiles that meet the bounds. A layer that can't be painted is left out, and the others
 * still appear.
 */
import { lengthOf, placeOf, splitTop } from './css-values.ts'
import { type BackgroundImage, fillGradient, parseImages } from './gradients.ts'
import type { Look } from './looks.ts'
import { imageCopy, isClean, isLoaded } from './sources.ts'

/** In the canvas's CSS pixels. */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

const MOST_TILES = 400

/**
 * Gradients have no size of their own, so the caller passes the area as `natural`, and an `auto`
 * side fills it. For a picture, a lone `auto` follows the ratio: `40px auto` on a 20 by 10 picture
 * gives 40 by 20.
 */
function tileSize(size: string, area: Box, natural: { w: number; h: number }, isImage: boolean) {
  if (size === 'cover' || size === 'contain') {
    const pick = size === 'cover' ? Math.max : Math.min
    const scale = pick(area.w / natural.w, area.h / natural.h)
    return { w: natural.w * scale, h: natural.h * scale }
  }
  const [width = 'auto', height = 'auto'] = splitTop(size, ' ')
  const w = width === 'auto' ? undefined : lengthOf(width, area.w)
  const h = height === 'auto' ? undefined : lengthOf(height, area.h)
  const ratio = natural.w / natural.h
  return {
    w: w ?? (isImage && h !== undefined ? h * ratio : natural.w),
    h: h ?? (isImage && w !== undefined ? w / ratio : natural.h),
  }
}

/** The first and last tile that meet `bounds` on one axis. */
const tileRange = (isTiling: boolean, from: number, length: number, origin: number, tile: number) =>
  isTiling ? [Math.floor((from - origin) / tile), Math.floor((from + length - origin - 0.01) / tile)] : [0, 0]

interface Layer {
  image: BackgroundImage
  size: string
  position: string
  repeat: string
}

function paintLayer(
  ctx: CanvasRenderingContext2D,
  { image, size, position, repeat }: Layer,
  area: Box,
  bounds: Box,
  onStale?: () => void,
) {
  const picture = image.kind === 'url' ? imageCopy(image.src) : undefined
  if (picture && !(isLoaded(picture, onStale) && isClean(picture))) return
  const natural = picture ? { w: picture.naturalWidth, h: picture.naturalHeight } : area
  const tile = tileSize(size, area, natural, picture !== undefined)
  // Written as a negation so that NaN, which a picture without a natural size can give, also stops
  // here. Tiny tiles would make the divisions in `tileRange` explode.
  if (!(tile.w >= 0.5 && tile.h >= 0.5)) return
  // The free space is negative when the tile is larger than the area. With 120 pixels, a 40 pixel
  // tile and `calc(100% - 10px)`, x is 80 - 10 = 70.
  const place = placeOf(position, area.w - tile.w, area.h - tile.h)
  const [x, y] = [area.x + place.x, area.y + place.y]

  // A single keyword counts for both axes, so `repeat-x` has to switch off the tiling downwards,
  // and `repeat-y` the tiling across.
  const [across = 'repeat', down = across] = repeat.split(' ')
  const tilesX = across !== 'no-repeat' && across !== 'repeat-y'
  const tilesY = down !== 'no-repeat' && down !== 'repeat-x'
  const [firstX, lastX] = tileRange(tilesX, bounds.x, bounds.w, x, tile.w) as [number, number]
  const [firstY, lastY] = tileRange(tilesY, bounds.y, bounds.h, y, tile.h) as [number, number]
  // Too many tiles drop the whole layer instead of leaving it half painted.
  if ((lastX - firstX + 1) * (lastY - firstY + 1) > MOST_TILES) return

  for (let row = firstY; row <= lastY; row += 1)
    for (let column = firstX; column <= lastX; column += 1) {
      ctx.save()
      ctx.translate(x + column * tile.w, y + row * tile.h)
      if (picture) ctx.drawImage(picture, 0, 0, tile.w, tile.h)
      else if (image.kind !== 'url') fillGradient(ctx, image, tile.w, tile.h)
      ctx.restore()
    }
}

/** Paints the background images of a box. `area` is what they are placed in, and `bounds` the part that needs paint. */
export function paintBackgrounds(
  ctx: CanvasRenderingContext2D,
  style: Look,
  area: Box,
  bounds: Box,
  onStale?: () => void,
) {
  const images = parseImages(style.backgroundImage, style.color)
  const sizes = splitTop(style.backgroundSize, ',')
  const positions = splitTop(style.backgroundPosition, ',')
  const repeats = splitTop(style.backgroundRepeat, ',')
  // Shorter lists start over, as in CSS. An empty list gives the index NaN, and so the initial
  // value.
  const nth = (list: string[], i: number, initial: string) => list[i % list.length] ?? initial
  // The first image in CSS lies on top, so it is painted last.
  for (let i = images.length - 1; i >= 0; i -= 1) {
    const image = images[i]
    if (!image) continue
    const layer = {
      image,
      size: nth(sizes, i, 'auto'),
      position: nth(positions, i, '0% 0%'),
      repeat: nth(repeats, i, 'repeat'),
    }
    ctx.save()
    try {
      paintLayer(ctx, layer, area, bounds, onStale)
    } catch {
      // A canvas refuses some colours that CSS knows. The rest of the box is still painted.
    }
    ctx.restore()
  }
}
