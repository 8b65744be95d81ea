import type { SystemName } from '../../../../platform/operating-system.ts'
import { type LoopOs, NULL_LOOP_OS } from './loop-os.ts'
import { type MacLoopOsDeps, macLoopOs } from './mac.ts'
import { type WindowsLoopOsDeps, windowsLoopOs } from './windows.ts'

export function loopOsFor(system: SystemName, deps: MacLoopOsDeps & WindowsLoopOsDeps): LoopOs {
  if (system === 'darwin') return macLoopOs(deps)
  return system === 'win32' ? windowsLoopOs(deps) : NULL_LOOP_OS
}
