/*
 * Checks the size, scale and template flag of real PNG bytes, given directly and through files
 * with telling names.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it, onTestFinished } from 'vitest'
import { images } from './images.ts'

/**
 * The sides differ, so a mix-up of width and height would show; at a scale of 2 they become 16 and
 * 18.
 */
const picture = sharp({ create: { width: 32, height: 36, channels: 4, background: 'red' } })

it('reads a picture’s size, and its scale and template flag from the file name', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-images-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const png = await picture.png().toBuffer()
  expect(images.fromPng(png, { scaleFactor: 2, template: true })).toMatchObject({
    width: 16,
    height: 18,
    template: true,
  })
  const sizes = ['tray.png', 'trayTemplate.png', 'trayTemplate@2x.png', 'tray@2x.png'].map((name) => {
    writeFileSync(join(folder, name), png)
    const image = images.fromFile(join(folder, name))
    return [image?.width, image?.template]
  })
  expect(sizes).toEqual([
    [32, false],
    [32, true],
    [16, true],
    [16, false],
  ])
  // The JPEG fails on the signature, and the other two are shorter than the 24 bytes that reach to
  // the end of the size.
  for (const other of [await picture.jpeg().toBuffer(), png.subarray(0, 20), new Uint8Array()]) {
    expect(images.fromPng(other)).toBeNull()
  }
})
