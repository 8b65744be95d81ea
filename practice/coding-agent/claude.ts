// A scripted coding agent with the screens, keys and files of Claude Code. What it does depends on the prompt:
// "ask QUESTION?" asks the user, "run COMMAND" waits for a permission, and anything else adds a file to the project.
// A prompt about the checkout ends with steps for the user. Before that, "wait for FILE" works until the project has that file,
// and "build until FILE" also runs one command after the other meanwhile. "enter FOLDER" goes on in a folder of the project.
// "crash" ends the agent with the code 2. BEGUN_INPUT in its environment is what the user has begun to write.
import { existsSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { createTranscript, hasSession } from './transcript.ts'

/** Text and Return in one write are sent only when they are this short. */
const ONE_WRITE_MAX = 62
const WORK_MS = 1500
const POLL_MS = 100
const RULE = '─'.repeat(78)

const STEPS_LEFT = `The checkout is there. Two things are left for you:

1. Create a restricted API key in the Larkspur dashboard (https://larkspur-goods.com) and put it into \`.env\` as SHOP_KEY.
2. Add a webhook in the Larkspur dashboard for \`/api/paid\`.`

if (process.argv.includes('--continue') && !hasSession(homedir(), process.cwd())) {
  console.log('No conversation found to continue')
  process.exit(1)
}
const transcript = createTranscript(homedir(), process.cwd())
const output: string[] = ['Claude Code v2.1.358', '']
/** What stands in place of the input line, such as a question with its options. */
let choice: string[] | null = null
let [input, footer] = [process.env.BEGUN_INPUT ?? '', '? for shortcuts']
/** What Control+S has put aside. It comes back after the next message. */
let aside = ''
/** Stands in an empty line after the first answer, and looks like typed text there. */
let suggestion = ''
let nextKey: ((key: string) => void) | undefined
const queued: string[] = []

function draw(): void {
  const bottom = choice ?? [
    RULE,
    `❯ ${(input || suggestion).replaceAll('\n', '\n  ')}`,
    RULE,
    `  ${footer}${aside && '   draft stashed'}`,
  ]
  const lines = [...output.slice(-14), ...bottom]
  process.stdout.write(`\x1b[2J\x1b[H${lines.join('\r\n')}`)
}

function show(...lines: string[]): void {
  output.push(...lines)
  draw()
}

async function choose(...lines: string[]): Promise<string> {
  choice = lines
  draw()
  const { promise, resolve } = Promise.withResolvers<string>()
  nextKey = resolve
  const key = await promise
  choice = null
  transcript.setStatus('busy')
  draw()
  return key
}

async function act(prompt: string): Promise<string> {
  const [, folder] = /\benter ([\w/]+\w)/i.exec(prompt) ?? []
  if (folder) transcript.enter(join(process.cwd(), folder))
  const [, awaited] = /\bwait for ([\w.]+\w)/i.exec(prompt) ?? []
  while (awaited && !existsSync(join(process.cwd(), awaited))) await sleep(POLL_MS)
  const [, last] = /\bbuild until ([\w.]+\w)/i.exec(prompt) ?? []
  while (last && !existsSync(join(process.cwd(), last))) {
    const done = transcript.call('Bash', { command: 'make', description: 'Build it' })
    await sleep(WORK_MS)
    done({ stdout: 'All parts compile.', stderr: '' })
  }
  const [, question] = /\bask (.+\?)/i.exec(prompt) ?? []
  const [, command] = /\brun (.+)/i.exec(prompt) ?? []
  if (question) {
    const options = [{ label: 'Red' }, { label: 'Blue' }]
    const done = transcript.call('AskUserQuestion', { questions: [{ question, options }] })
    transcript.setStatus('waiting', 'input needed')
    const key = await choose(question, '❯ 1. Red', '  2. Blue', 'enter to select')
    const answer = key === '2' ? 'Blue' : 'Red'
    done({ answers: { [question]: answer } })
    return `I took ${answer.toLowerCase()}.`
  }
  if (command) {
    const done = transcript.call('Bash', { command, description: 'Run it' })
    transcript.setStatus('waiting', 'permission prompt')
    const key = await choose(`Bash command: ${command}`, 'Do you want to proceed?', '❯ 1. Yes', '  2. No')
    done(key === '2' ? 'User rejected tool use' : { stdout: '', stderr: '' })
    return key === '2' ? 'I left it.' : 'It ran.'
  }
  const path = join(process.cwd(), 'agent.ts')
  const done = transcript.call('Write', { file_path: path })
  await sleep(WORK_MS)
  const content = `// ${prompt.replaceAll('\n', ' ')}\n`
  writeFileSync(path, content)
  done({ type: 'create', filePath: path, content, structuredPatch: [] })
  return /\bcheckout\b/i.test(prompt) ? STEPS_LEFT : 'The page is there, and its tests pass.'
}

async function take(prompt: string): Promise<void> {
  footer = 'esc to interrupt'
  transcript.setStatus('busy')
  transcript.prompt(prompt)
  show(`❯ ${prompt}`, '', '✻ Working… (1s · ↓ 12 tokens)')
  const end = await act(prompt)
  transcript.say(end)
  transcript.endTurn()
  suggestion = 'run the tests'
  transcript.setStatus('idle')
  footer = '? for shortcuts'
  output.splice(output.lastIndexOf('✻ Working… (1s · ↓ 12 tokens)'), 1)
  show(`● ${end}`, '')
  const next = queued.shift()
  if (next) await take(next)
}

let isWorking = false
async function send(prompt: string): Promise<void> {
  if (prompt === '/exit') exit()
  if (prompt === 'crash') process.exit(2)
  if (isWorking) queued.push(prompt)
  if (isWorking || !prompt.trim()) return
  isWorking = true
  await take(prompt)
  isWorking = false
}

function exit(): never {
  transcript.exit()
  process.stdout.write('\r\n')
  process.exit(0)
}

process.on('SIGHUP', exit)
process.on('SIGTERM', exit)
process.on('SIGCONT', () => {
  process.stdin.setRawMode(true)
  draw()
})
process.stdin.setRawMode(true)
process.stdin.setEncoding('utf8')
process.stdin.on('data', (data) => {
  const isPasted = String(data).includes('\x1b[200~')
  let text = String(data).replaceAll('\x1b[200~', '').replaceAll('\x1b[201~', '')
  if (text === '\x03') exit()
  if (text === '\x1a') {
    process.stdin.setRawMode(false)
    process.kill(process.pid, 'SIGTSTP')
    return
  }
  if (nextKey) {
    const key = nextKey
    nextKey = undefined
    // The digit of an option answers at once, also when a Return follows it in the same write.
    key(/^\d/.test(text) ? text[0]! : text)
    return
  }
  if (text.startsWith('\x13')) {
    text = text.slice(1)
    // The key is lost in a longer text that is not marked as a paste.
    if (isPasted || text.length <= ONE_WRITE_MAX) [input, aside] = input ? ['', input] : [aside, '']
    if (!text) return draw()
  }
  const isSent = text === '\r' || (text.endsWith('\r') && text.length <= ONE_WRITE_MAX)
  input += text.replace(/\r$/, isSent ? '' : '\n').replaceAll('\r', '\n')
  const prompt = input
  if (isSent) [input, aside] = [aside, '']
  draw()
  if (isSent) void send(prompt)
})

transcript.setStatus('idle')
draw()
const prompt = process.argv.slice(2).find((arg) => !arg.startsWith('--'))
if (prompt) void send(prompt)
