/*
 * Feeds createMicrophoneUse a made-up registry listing instead of the real one, and checks whether
 * the microphone is in use and by how many programs other than Jarn.
 */
import { expect, test } from 'vitest'
import { createMicrophoneUse } from './microphone-use.ts'

const STORE = 'HKEY_CURRENT_USER\\Software\\ConsentStore\\microphone'
/**
 * A stop time of 0x0 marks a use that hasn't ended; any other value here means that the program
 * has stopped.
 */
const entry = (name: string, stop: string) =>
  `${STORE}\\${name}\r\n    LastUsedTimeStart    REG_QWORD    0x1dc0000\r\n    LastUsedTimeStop    REG_QWORD    ${stop}\r\n`
const JARN = 'NonPackaged\\C:#Program Files#Jarn#Jarn.exe'
const CALLS = 'NonPackaged\\C:#Program Files#Calls#calls.exe'

test.each<[string, string[], boolean, number]>([
  ['nobody', [entry(JARN, '0x1dc0001'), entry('Microsoft.Camera_8wek', '0x1dc0001')], false, 0],
  ['only Jarn', [entry(JARN, '0x0')], true, 0],
  ['another program', [entry(JARN, '0x0'), entry(CALLS, '0x0')], true, 1],
  ['an app of the Store', [entry('Microsoft.Camera_8wek', '0x0')], true, 1],
])('tells when %s records', async (_, entries, device, others) => {
  // The first key has no stop time, so it must not count as a program.
  const listing = [`${STORE}\r\n    Value    REG_SZ    Allow\r\n`, ...entries].join('\r\n')
  const use = await createMicrophoneUse(
    async () => listing,
    'C:\\Program Files\\Jarn\\resources\\jarn-ax.exe',
  )()
  // Jarn's own recording makes the device busy, but isn't among the recorders.
  expect([use.device, use.recorders?.length]).toEqual([device, others])
})
