/*
 * Writes short Mach-O headers to a temporary file and checks which architectures helperArch names.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { helperArch } from './helper-arch.ts'

/**
 * Fills a 20-byte entry after its 4-byte CPU type, so the second entry begins at offset 28.
 */
const REST_OF_ENTRY = '00'.repeat(16)

// The second row claims far more entries than its 12 bytes hold. The reader tries at most 16 and
// drops those past the end, which leaves one.
test.each([
  ['x86_64+arm64', `cafebabe 00000002 01000007 ${REST_OF_ENTRY} 0100000c`],
  ['cpu18', 'cafebabe ffffffff 00000012'],
  ['arm64', 'cffaedfe 0c000001'],
  ['unknown', 'cffaedfe'],
])('reads %s from the header %s', (architectures, header) => {
  const path = join(tempFolder(), 'helper')
  writeFileSync(path, Buffer.from(header.replaceAll(' ', ''), 'hex'))
  expect(helperArch(path)).toBe(architectures)
})
