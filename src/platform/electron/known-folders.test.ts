/*
 * Checks that one folder whose lookup throws is left out without losing the others.
 */
import { expect, it } from 'vitest'
import { readKnownFolders } from './known-folders.ts'

it('leaves out a folder that is missing', () => {
  const folders = readKnownFolders((name) => {
    if (name === 'desktop') throw new Error("Failed to get 'desktop' path")
    return `C:\\Users\\Ada\\OneDrive\\${name}`
  })
  expect(folders).not.toHaveProperty('desktop')
  expect(folders.documents).toBe('C:\\Users\\Ada\\OneDrive\\documents')
})
