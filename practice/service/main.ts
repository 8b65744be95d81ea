/*
 * Starts the practice service from the command line: reads the options, checks them, then runs
 * until a signal closes it. Bad options and a failed start both exit with code 1.
 */
import { parseArgs } from 'node:util'
import { startService } from './service.ts'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '47810' },
    folder: { type: 'string' },
    'token-seconds': { type: 'string', default: '3600' },
  },
})

const [port, accessTokenSeconds] = [Number(values.port), Number(values['token-seconds'])]
// `Number` turns text such as "abc" into NaN, which `isInteger` rejects. The folder has no
// default.
if (!values.folder || !Number.isInteger(port) || !Number.isInteger(accessTokenSeconds)) {
  console.error('Usage: node practice/service/main.ts --folder FOLDER [--port 47810] [--token-seconds 3600]')
  process.exit(1)
}

try {
  const service = await startService({ port, folder: values.folder, accessTokenSeconds })
  console.log(`The practice service answers at http://127.0.0.1:${service.port}`)
  // `once` drops the handler after its first signal, so a repeat no longer calls `close`.
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => void service.close())
} catch (error) {
  console.error((error as Error).message)
  process.exit(1)
}
