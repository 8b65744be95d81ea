// Runs under Wine, and prints whether a key is down: key-is-down.ts CODE
import { openWindowsApi } from '../../src/helper/windows/system/api.ts'

process.stdout.write(String(openWindowsApi().GetAsyncKeyState(Number(process.argv[2])) < 0))
