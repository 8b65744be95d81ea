// Writes a picture of the practice Mac with Jarn on it: of the one that runs, or of one started for it.
// With --gallery [PATTERN] it writes pictures of the island's samples instead, or of those whose names match.
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { type Person, sitDownWhenReady, startPractice, untilPainted } from '../practice/person.ts'
import { jarnCommand, sitDownWithJarn } from './practice.ts'
import { build, ensureChromium, giveUp } from './prepare.ts'

if (process.argv[2] === '--gallery') {
  ensureChromium()
  const { photographGallery } = await import('../practice/gallery/pictures.ts')
  for await (const path of photographGallery(resolve('pictures'), process.argv[3])) console.log(path)
  process.exit()
}

const file = resolve(process.argv[2] ?? 'pictures/screen.png')

async function take(person: Person): Promise<void> {
  for (const page of ['index.html', 'island.html']) await untilPainted(person, page)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, await person.call('picture'), 'base64')
  console.log(file)
}

async function takeOfNewWorld(): Promise<void> {
  ensureChromium()
  build()
  const folder = mkdtempSync(join(tmpdir(), 'jarn-picture-'))
  const printed = join(folder, 'printed.txt')
  const output = openSync(printed, 'w')
  const world = startPractice({ folder, jarn: jarnCommand, headless: true, servicePort: 0, output })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      world.kill()
      process.exit(1)
    })
  }
  const ended = once(world, 'exit')
  const failed = ended.then(() => Promise.reject(new Error(readFileSync(printed, 'utf8').trim())))
  // biome-ignore lint/nursery/noMisusedPromises: `finally` awaits its callback
  await Promise.race([sitDownWhenReady(folder, world).then(take), failed]).finally(async () => {
    world.kill()
    await ended
  })
  // Not reached after a failure: the folder is then kept, because its log may explain it.
  rmSync(folder, { recursive: true, force: true })
}

const running = await sitDownWithJarn()
await (running ? take(running) : takeOfNewWorld()).catch((error) => giveUp(error.message))
running?.close()
