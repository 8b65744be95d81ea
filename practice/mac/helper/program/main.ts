// A mode of the native helper that keeps running: node main.ts PATH_OF_HELPER MODE ARGUMENTS
import { dirname, join } from 'node:path'
import { MODES } from '../../../../src/helper/program/modes/modes.ts'
import { ownModes } from './modes.ts'
import { startSession, systemName } from './session.ts'

// The modes take the helper's path, not this file's, for their own.
process.argv.splice(1, 1)
const [word = '', ...args] = process.argv.slice(2)

/** Runs a mode that every system's helper has. */
async function runShared(): Promise<void> {
  const session = await startSession(word, args)
  // So that it can also fail before it is ready. "control" runs each of its requests under its own word.
  if (word !== 'control') await session.run([word])
  // A Mac's caller names the socket. Here there are no pipes to take its place.
  const socket = `--socket=${join(dirname(process.env.JARN_PRACTICE_SOCKET!), `ax-${process.pid}.sock`)}`
  await MODES[word]!(session, [socket, ...args])
}

const own = ownModes(systemName)

try {
  // The only system tool that keeps running.
  if (word === '--tool') await (await import('../../simulator/xcodebuild.ts')).run(args)
  // The practice Mac reads some things in its own way, such as changes of the screen.
  else if (Object.hasOwn(own, word)) await (await own[word]!()).run(args)
  else await runShared()
  process.exit(0)
} catch (error) {
  console.log(JSON.stringify({ ok: false, error: (error as Error).message }))
  process.exit(1)
}
