// Stands in for one of the system's own tools: node tool.ts /usr/bin/open ADDRESS
import { text } from 'node:stream/consumers'
import { askMac } from './connect.ts'
import { readsInput } from './tool-input.ts'

const [tool = '', ...args] = process.argv.slice(2)
try {
  const input = readsInput(tool, args) ? await text(process.stdin) : ''
  const { code, stdout, stderr } = await askMac((mac) => mac.call('runTool', { tool, args, input }))
  process.stdout.write(stdout)
  process.stderr.write(stderr)
  process.exitCode = code
} catch (error) {
  console.error(`${tool}: ${(error as Error).message}`)
  process.exitCode = 1
}
