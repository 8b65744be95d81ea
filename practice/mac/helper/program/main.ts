// A mode of the native helper that keeps running: node main.ts PATH_OF_HELPER MODE ARGUMENTS
import { LASTING_MODES } from './modes.ts'

// The modes take the helper's path, not this file's, for their own.
process.argv.splice(1, 1)
const [word = '', ...args] = process.argv.slice(2)
try {
  const { run } = await LASTING_MODES[word]!()
  await run(args)
  process.exit(0)
} catch (error) {
  console.log(JSON.stringify({ ok: false, error: (error as Error).message }))
  process.exit(1)
}
