/*
 * Checks on a real temporary folder that writing one ask's capsule leaves alone the shot of
 * another ask whose capsule is not written yet.
 */
import { existsSync } from 'node:fs'
import * as fs from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { CAPSULES_FOLDER, Capsules } from './capsules.ts'

it("keeps a running ask's shots when the ask before it writes its capsule late", async () => {
  const dir = await fs.mkdtemp(join(tmpdir(), 'capsules-'))
  onTestFinished(() => fs.rm(dir, { recursive: true }))
  const capsules = new Capsules({ dir, fs, now: Date.now } as ConstructorParameters<typeof Capsules>[0])
  const shot = await capsules.writeShot('new', 'send-01-cu.jpg', Uint8Array.of(1))
  // At this point 'new' has only its shot on disk, and no capsule.
  await capsules.write('old', '{}')
  expect(existsSync(join(dir, CAPSULES_FOLDER, shot!))).toBe(true)
})
