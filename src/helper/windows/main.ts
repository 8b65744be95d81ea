// The native helper of Windows, jarn-ax-win.exe.
import { runProgram } from '../program/run-program.ts'
import { createWindowsBack } from './back.ts'

void runProgram(createWindowsBack())
