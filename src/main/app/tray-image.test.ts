/*
 * Checks the order of the places searched for the tray picture, and that an icon still comes back
 * when none of them has it.
 */
import { posix } from 'node:path'
import { expect, it } from 'vitest'
import { images } from '../../platform/chromium/images.ts'
import { resourceCandidates } from '../surfaces/resource-files.ts'
import { trayImage } from './tray-image.ts'

it('always returns a tray image', () => {
  const application = { paths: { application: '/code/app', resources: '/res' } } as never
  const platform = { application, images, os: { name: 'darwin', path: posix } as never }
  expect(resourceCandidates(platform, 'trayTemplate.png')).toEqual([
    '/res/app.asar.unpacked/resources/trayTemplate.png',
    '/code/app/resources/trayTemplate.png',
    '/code/resources/trayTemplate.png',
    '/res/resources/trayTemplate.png',
    '/res/trayTemplate.png',
  ])
  // The folders are made up, so the built-in picture answers: drawn at scale 2, it measures 18 by
  // 18, and darwin makes it a template.
  expect(trayImage(platform)).toMatchObject({ width: 18, height: 18, template: true })
})
