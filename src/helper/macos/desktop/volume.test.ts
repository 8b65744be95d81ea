import { expect, test } from 'vitest'
import { createVolumeCommands } from './volume.ts'

const asked = (...args: string[]) => ({ args, input: '', signal: new AbortController().signal })

test('reads and sets the volume as a share, and the system counts in percent', async () => {
  const settings: Record<string, string> = { volume: '25', muted: 'false' }
  const { audiovol, audiomute } = createVolumeCommands(async (line) => {
    // A line that doesn't set is a read, and its second word names the setting, as in "output
    // volume of".
    const [, set, value] = /^set volume output (\w+) (\w+)$/.exec(line) ?? []
    if (set) settings[set] = value!
    return set ? '' : settings[line.split(' ')[1]!]!
  })
  expect(await audiovol(asked())).toEqual({ ok: true, volume: 0.25 })
  expect(await audiovol(asked('0.153'))).toMatchObject({ ok: true })
  // 0.153 is 15.3 percent, which is rounded to a whole number.
  expect(settings.volume).toBe('15')
  expect(await audiomute(asked('1'))).toEqual({ ok: true, muted: true })
})

test('refuses for an output without a volume', async () => {
  const { audiovol } = createVolumeCommands(async () => 'missing value')
  await expect(audiovol(asked('0.5'))).rejects.toThrow('unavailable')
})
