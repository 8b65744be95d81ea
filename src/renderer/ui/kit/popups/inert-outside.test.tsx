/*
 * Runs two overlapping popups against one small page and compares which elements carry inert after
 * each step.
 */
import { expect, it } from 'vitest'
import { inertOutside } from './inert-outside.ts'

it('keeps the page inert until the last popup lets go, and what the page made inert beyond that', () => {
  document.body.innerHTML = `
    <main><button id="page"></button><div id="lower"></div></main>
    <div id="upper"></div>
    <aside id="own" inert></aside>
    <div id="toasts"></div>`
  const el = (id: string) => document.getElementById(id)!
  const inert = () => [...document.querySelectorAll('[inert]')].map(({ id, tagName }) => id || tagName)

  const lower = inertOutside([el('lower')])
  expect(inert()).toEqual(['page', 'upper', 'own', 'toasts'])
  const upper = inertOutside([el('upper')])
  const keep = upper.keep(el('toasts'))
  lower.release()
  // Both popups had counted the toasts. keep took back one count and the lower release the other,
  // so 2 became 0, while MAIN still has the count of the upper popup.
  expect(inert()).toEqual(['MAIN', 'own'])
  keep()
  expect(inert()).toEqual(['MAIN', 'own', 'toasts'])
  upper.release()
  upper.release()
  expect(inert()).toEqual(['own'])
})
