/*
 * Runs the contract checks on Electron, where a page crashes itself through its own bridge.
 */
import { createElectronPlatform } from '../electron/platform.ts'
import { runContract } from './run.ts'

void runContract(createElectronPlatform(), (page) => page.run('contract.crash()'))
