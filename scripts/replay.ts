// Tries asks in a fresh practice world with somebody in the model's place. FOLDER/case.json holds the asks. A run
// stops at the first request without a reply: answer NAME.request.txt in NAME.reply.json, and run it again.
import { once } from 'node:events'
import { openSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { controlJarn, retry } from '../practice/jarn-controls.ts'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { play, type ReplayCase } from '../practice/replay/play.ts'
import { startWrittenModel } from '../practice/replay/written-model.ts'
import { jarnCommand } from './practice.ts'
import { build, ensureChromium, ensureProgram, giveUp } from './prepare.ts'

const USAGE = `Usage: npm run replay -- FOLDER
FOLDER/case.json: { "say": ["an ask", "a follow-up"], "spoken": false, "card": "yes", "click": ["New Folder"] }
A reply: { "json": VALUE } for a request with an output schema, else { "text": "…", "calls": [{ "name": "…", "input": {} }] }`

const folder = resolve(process.argv[2] ?? giveUp(USAGE))
const replayCase: ReplayCase = JSON.parse(readFileSync(join(folder, 'case.json'), 'utf8'))

ensureChromium()
ensureProgram('tesseract', { debianPackage: 'tesseract-ocr' })
build()

// Replies name files in the practice home, so every run has the same one.
const worldFolder = join(folder, 'world')
rmSync(worldFolder, { recursive: true, force: true })
const model = await startWrittenModel(folder, join(dirname(folder), 'shared'))
const world = startPractice({
  folder: worldFolder,
  jarn: jarnCommand,
  headless: true,
  ready: true,
  servicePort: 0,
  output: openSync(join(folder, 'printed.txt'), 'w'),
  environment: { JARN_MODEL_URL: model.settings.url, JARN_MODEL_KEY: model.settings.key },
})
const ended = once(world, 'exit')
let person: Person | undefined
try {
  person = await sitDownWhenReady(worldFolder, world)
  const seated = person
  for (const page of ['index.html', 'island.html']) await untilPainted(seated, page)
  await retry(async () => {
    if (!(await controlJarn(() => seated).run('index.html', 'jarn.getSession().then(Boolean)')))
      throw new Error('Nobody is signed in on this practice Mac.')
  })
  const transcript = await play(replayCase, {
    person: seated,
    model,
    userData: join(worldFolder, 'jarn', 'user-data'),
  })
  const unanswered = model.unanswered()
  const outcome = unanswered.length > 0 ? `Waiting for: ${unanswered.join(', ')}` : 'Ended'
  const report = [...transcript, `Model calls: ${model.calls().join(', ') || 'none'}`, outcome].join('\n')
  writeFileSync(join(folder, 'report.txt'), `${report}\n`)
  console.log(report)
} catch (error) {
  console.error((error as Error).message)
  process.exitCode = 1
}
if (person) writeFileSync(join(folder, 'screen.png'), await person.call('picture'), 'base64')
world.kill()
await ended
await model.close()
process.exit()
