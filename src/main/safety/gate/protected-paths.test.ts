/*
 * Checks in a temporary home folder that paths into protected folders are recognised through other
 * spellings, links and missing files, and yield the name of their root.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { buildProtectedRoots, checkProtectedDevIno } from './protected-paths.ts'

it('protects the folders through links and before they exist, but not their neighbours', () => {
  const home = mkdtempSync(join(tmpdir(), 'protected-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  mkdirSync(join(home, 'data/inner'), { recursive: true })
  symlinkSync(join(home, 'data/inner'), join(home, 'link'))
  symlinkSync('data/not-there-yet.json', join(home, 'dangling'))
  const roots = buildProtectedRoots({ userData: join(home, 'data'), home })
  const paths = [
    'DATA/x',
    'link/new/file',
    'link/../session.json',
    'dangling',
    'Library/LaunchAgents/a.plist',
    'x/../Library/LaunchAgents/b',
    'data-2/x',
  ]
  // `join` would remove the "..". As text, "link/../session.json" is a neighbour of data, but the
  // system follows link to data/inner and goes up into data.
  expect(paths.map((path) => checkProtectedDevIno(`${home}/${path}`, roots)?.name)).toEqual([
    'userData',
    'userData',
    'userData',
    'userData',
    'LaunchAgents',
    'LaunchAgents',
    undefined,
  ])
})
