import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, it } from 'vitest'
import { startScriptedModel } from '../practice/model/server.ts'

const run = promisify(execFile)

async function readingsOf(model: Awaited<ReturnType<typeof startScriptedModel>>) {
  const { url, key } = model.settings
  const env = { ...process.env, JARN_MODEL_URL: url, JARN_MODEL_KEY: key }
  const { stdout } = await run(process.execPath, [join(import.meta.dirname, 'readings.ts')], { env })
  await model.close()
  return stdout
}

it('finds no fault in a model that reads as the tables do', async () => {
  expect(await readingsOf(await startScriptedModel())).toMatch(/^0 of \d+ wrong\n$/)
})

it('prints what a model missed apart from what it invented, and the rate', async () => {
  const model = await startScriptedModel(async ({ kind, text }) => ({
    json:
      kind === 'reply'
        ? { choice: text.includes('delete this one') ? 0 : null }
        : { orders: text.includes('Turn the volume up') ? ['edit'] : [], names: [], sends: [] },
  }))
  const printed = await readingsOf(model)
  expect(printed).toMatch(/^Missed:\n(?:.*\n)* {2}Fix the build {2}→ {2}edit, run\n/)
  expect(printed).toMatch(
    /\nInvented:\n {2}Turn the volume up {2}→ {2}edit\n.* delete this one {2}→ {2}Yes\n\n\d+ of \d+ wrong\n$/,
  )
})
