import { expect, it, vi } from 'vitest'
import { soon } from '../../../tests/soon.testing.ts'
import { createAppActivity } from './app-activity.ts'
import { fakeApplication, fakeWindow } from './application.testing.ts'

it('emits when the user returns to any window, old or new, or to the application', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { application, emit } = fakeApplication()
  const [old, fresh] = [fakeWindow(), fakeWindow()]
  const activate = () => emit('activated')
  const onAppActive = createAppActivity({ application, windows: { all: () => [old.window] } })
  const back = vi.fn()
  onAppActive(() => {
    throw new Error('a broken listener')
  })
  const stop = onAppActive(back)
  emit('window-created', fresh.window)
  old.emit('focus')
  fresh.emit('focus')
  activate()
  expect(back).toHaveBeenCalledTimes(3)
  stop()
  activate()
  expect(back).toHaveBeenCalledTimes(3)
  await soon.passes(() => expect(console.error).toHaveBeenCalled())
  vi.restoreAllMocks()
})
