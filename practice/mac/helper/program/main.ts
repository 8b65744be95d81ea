// The native helper: runs one command and prints its answer, or keeps running and serves many.
import { text } from 'node:stream/consumers'
import { askMac } from './connect.ts'
import { printedRun } from './printed.ts'
import { systemName } from './system.ts'
import { write } from './write.ts'

/** The persistent modes, by command name. Their files are loaded on demand. */
const lasting: Record<string, () => Promise<{ run(args: string[]): Promise<void> }>> = {
  daemon: () => import('./daemon.ts'),
  serve: () => import('./serve.ts'),
  eyes: () => import('./eyes.ts'),
  control: () => import('./control.ts'),
  'focus-guard': () => import('./focus-guard.ts'),
  watch: () => import('./watch.ts'),
  watchbounds: () => import('./watch-bounds.ts'),
  textbounds: () => import('./text-bounds.ts'),
  watchclicks: () => import('./watch-clicks.ts'),
  'ptt-monitor': () => import('./ptt-monitor.ts'),
  knock: () => import('./knock.ts'),
  'observe-server': () => import('./observe-server.ts'),
}

/** Only these read their input; callers of the others may leave it open. */
const readsInput = (word: string, args: string[]) =>
  ['menu', 'uimap', 'axfind', 'textmarkers', 'dialogfile'].includes(word) ||
  (word === 'pbstate' && args.includes('--field'))

const [word = '', ...args] = process.argv.slice(2)
try {
  if (Object.hasOwn(lasting, word)) {
    const { run } = await lasting[word]!()
    await run(args)
    process.exit(0)
  }
  const input = readsInput(word, args) ? await text(process.stdin) : ''
  const asked = { id: 1, args: [word, ...args], input, system: systemName }
  const { reply, fault } = await askMac((mac) => mac.call('runCommand', asked))
  const { out, code } = printedRun(asked.args, reply)
  process.exitCode = code
  await write(out, fault)
} catch (error) {
  console.log(JSON.stringify({ ok: false, error: (error as Error).message }))
  process.exit(1)
}
