// The native helper of macOS, jarn-ax.
import { runProgram } from '../program/run-program.ts'
import { createMacBack } from './back.ts'
import { openMacSystem } from './system/functions.ts'

void runProgram(createMacBack(openMacSystem()))
