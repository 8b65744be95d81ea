// Writes a picture of the practice Mac with Jarn on it: of the one that runs, or of one started for it.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { type Person, sitDown, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { build, ensureChromium, projectRoot } from './prepare.ts'

const file = resolve(process.argv[2] ?? 'pictures/screen.png')

async function take(person: Person): Promise<void> {
  for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, await person.call('picture'), 'base64')
  console.log(file)
}

const running = await sitDown(process.env.JARN_PRACTICE_FOLDER ?? join(homedir(), '.jarn-practice'))
if (running) {
  await take(running)
  running.close()
} else {
  ensureChromium()
  build()
  const folder = mkdtempSync(join(tmpdir(), 'jarn-picture-'))
  const jarn = `"${process.execPath}" "${join(projectRoot, 'out/main/chromium.js')}"`
  const world = startPractice({ folder, jarn, headless: true, servicePort: 0 })
  const ended = new Promise((done) => world.on('exit', done))
  try {
    await take(await sitDownWhenReady(folder, world))
  } finally {
    world.kill()
    await ended
    rmSync(folder, { recursive: true, force: true })
  }
}
