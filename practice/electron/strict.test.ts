/*
 * Checks the strict wrapper against Electron's declarations, with a small fake of the app. The
 * refusals are tried before readiness and the permitted uses after it, and the system decides
 * whether the dock exists.
 */
import { EventEmitter } from 'node:events'
import { expect, it } from 'vitest'
import { readDeclarations } from './declarations.ts'
import { createStrict } from './strict.ts'

interface FakeApp {
  dock: object
  quit(): void
  getLocale(): string
  focus(options: object): void
  on(event: string, listener: () => void): void
  doze?(): void
}

const declarations = readDeclarations()
function createApp(system: string, ready: boolean): FakeApp {
  // The member "doze" is played but not declared, while "quit" is declared and left out here,
  // which gives two opposite refusals.
  const members = { dock: {}, getLocale: () => 'en', focus() {}, doze() {} }
  const target = Object.assign(new EventEmitter(), members) as unknown as FakeApp
  return createStrict(declarations, system, () => ready).object('App', target)
}

it.each<[string, (app: FakeApp) => unknown, string]>([
  ['a member that Electron lacks', (app) => app.doze, 'App has no member "doze"'],
  ['an event that Electron lacks', (app) => app.on('doze', () => {}), 'App has no event "doze"'],
  ['an option that Electron lacks', (app) => app.focus({ take: true }), 'FocusOptions has no option "take"'],
  ['a call before the application is ready', (app) => app.getLocale(), 'only be called after'],
  ['a member that the fake lacks', (app) => app.quit, 'does not play App.quit yet'],
])('refuses %s', (_what, use, message) => {
  expect(() => use(createApp('darwin', false))).toThrow(message)
})

it('offers what its system has', () => {
  const app = createApp('darwin', true)
  expect(app.getLocale()).toBe('en')
  app.focus({ steal: true })
  app.on('activate', () => {})
  expect(app.dock).toBeDefined()
  // The target has a dock here too; the wrapper hides it, because the member's systems don't
  // include this one.
  expect(createApp('win32', true).dock).toBeUndefined()
})
