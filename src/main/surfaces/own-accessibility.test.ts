import { expect, test, vi } from 'vitest'
import { OwnAccessibility } from './own-accessibility.ts'

function setUp(initial: string[]) {
  let features = initial
  const application = {
    accessibilityFeatures: () => features,
    setAccessibilityFeatures: vi.fn((next: string[]) => {
      features = next
    }),
  }
  return { application, own: new OwnAccessibility(application, () => {}), features: () => features }
}

test('exposes the tree while a confirmation is shown, then restores the setting', () => {
  const { own, features, application } = setUp(['html', 'webContents'])
  own.follow({ loopConfirm: { title: 'Send this?' } })
  own.hold()
  expect(features()).toEqual(['html', 'webContents', 'nativeAPIs', 'extendedProperties'])
  own.follow({})
  expect(application.setAccessibilityFeatures).toHaveBeenCalledTimes(1)
  own.follow({ loopConfirm: null })
  own.release()
  expect(features()).toEqual(['html', 'webContents'])
})

test('keeps a setting that was changed in the meantime', () => {
  const { own, features, application } = setUp([])
  own.hold()
  application.setAccessibilityFeatures(['screenReader'])
  own.follow({ loopConfirm: null })
  expect(features()).toEqual(['screenReader'])
})
