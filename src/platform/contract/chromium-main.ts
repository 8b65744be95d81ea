/*
 * Runs the contract's checks on the Chromium platform, with a second connection to the practice
 * socket that acts as the person.
 */
import { connect } from 'node:net'
import { basename } from 'node:path'
import { connectPeer } from '../chromium/peer.ts'
import { createChromiumPlatform } from '../chromium/platform.ts'
import type { PersonCalls } from '../chromium/protocol.ts'
import { runContract } from './run.ts'

// The simulated person grants permissions and can kill a page's process.
const person = connectPeer<object, PersonCalls>(connect(process.env.JARN_PRACTICE_SOCKET!), {})
// Awaited before the platform is created, so the checks start with screen permission granted.
await person.call('setPermission', { permission: 'screen', word: 'granted' })

void runContract(await createChromiumPlatform(), (page) =>
  person.call('crashPage', { page: basename(new URL(page.address()).pathname) }),
)
