// Runs under Wine, and presses a key as a keyboard does: press-key.ts CODE MILLISECONDS
import { setTimeout as sleep } from 'node:timers/promises'
import { keyEvent, sendInput } from '../../src/helper/windows/input/send-input.ts'
import { openWindowsApi } from '../../src/helper/windows/system/api.ts'

const [code = 0, ms = 0] = process.argv.slice(2).map(Number)
const api = openWindowsApi()
sendInput(api, [keyEvent(api, code, true)])
await sleep(ms)
sendInput(api, [keyEvent(api, code, false)])
