/*
 * Runs the tray code against a faked Electron and checks which bitmap the tray is given. A black
 * image with two scales goes in, the dark flag of the faked theme picks between it and a white
 * copy, and an 'updated' event makes the tray choose again. The assertions follow one tray from
 * its creation to `destroy`, so their order matters.
 */
import { EventEmitter } from 'node:events'
import { afterEach, expect, it, vi } from 'vitest'

afterEach(() => vi.restoreAllMocks())

/** Holds one bitmap for each scale, as four bytes a pixel. */
class FakeImage {
  readonly bitmaps = new Map<number, Buffer>()
  getScaleFactors = () => [...this.bitmaps.keys()]
  /**
   * The bitmap is taken to be square: 16 bytes at scale 2 are 4 pixels, so 2 a side, which makes a
   * width of 1.
   */
  getSize = (scale: number) => ({ width: Math.sqrt(this.bitmaps.get(scale)!.length / 4) / scale })
  toBitmap = ({ scaleFactor }: { scaleFactor: number }) => Buffer.from(this.bitmaps.get(scaleFactor)!)
  addRepresentation(added: { scaleFactor: number; width: number; height: number; buffer: Buffer }) {
    expect(added.width * added.height * 4).toBe(added.buffer.length)
    this.bitmaps.set(added.scaleFactor, added.buffer)
  }
}

it('draws the tray icon on Windows in white while the taskbar is dark', async () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const black = new FakeImage()
  black.bitmaps.set(1, Buffer.from([0, 0, 0, 200]))
  black.bitmaps.set(2, Buffer.from([0, 0, 0, 0, 0, 0, 0, 255, 0, 0, 0, 9, 0, 0, 0, 0]))
  const nativeTheme = Object.assign(new EventEmitter(), { shouldUseDarkColorsForSystemIntegratedUI: true })
  const shown: FakeImage[] = []
  class Tray extends EventEmitter {
    setImage = (image: FakeImage) => shown.push(image)
    destroy() {}
  }
  vi.doMock('electron', () => ({
    app: { whenReady: () => new Promise(() => {}) },
    nativeImage: { createEmpty: () => new FakeImage() },
    nativeTheme,
    Tray,
  }))
  vi.doMock('./images.ts', () => ({ nativeOf: () => black }))
  const tray = (await import('./menus.ts')).createMenus().createTray(null)

  // White at an alpha of 200 has 200 in its colour bytes too, as premultiplied alpha requires.
  expect(shown.at(-1)!.bitmaps.get(1)).toEqual(Buffer.from([200, 200, 200, 200]))
  expect(shown.at(-1)!.bitmaps.get(2)!.subarray(4, 12)).toEqual(Buffer.from([255, 255, 255, 255, 9, 9, 9, 9]))
  nativeTheme.shouldUseDarkColorsForSystemIntegratedUI = false
  nativeTheme.emit('updated')
  expect(shown.at(-1)).toBe(black)
  tray.destroy()
  expect(nativeTheme.listenerCount('updated')).toBe(0)
})
