/*
 * Packs the application once, checks what the package holds, and then runs the packed code on a
 * fake Electron, once as macOS and once as Windows. Each run signs a new user up, restarts on the
 * same data, asks questions that a scripted model helps to answer, saves a problem report and
 * gives up the keyboard. The package and the model serve both runs, while home folder and user
 * data belong to one run.
 */
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { FuseState, FuseV1Options } from '@electron/fuses'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startOnFakeElectron } from '../practice/electron/start.ts'
import { startScriptedModel } from '../practice/model/server.ts'
import { packForTests } from '../scripts/installer/packed.testing.ts'
import { build, projectRoot } from '../scripts/prepare.ts'
import { SETTINGS_STORE } from '../src/main/storage/install.ts'
import { plistString } from '../src/platform/info-plist.ts'
import { emptyInterpretation, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith } from './asks.testing.ts'
import { soon } from './soon.testing.ts'
import { tempFolder } from './temp-folder.testing.ts'

/**
 * JARN_OUT names a build that already exists and is then used as it is. Otherwise the process id
 * keeps test runs that go on at the same time from writing into one folder.
 */
const out = process.env.JARN_OUT ?? join(projectRoot, 'out', `test-${process.pid}`)
const packFolder = mkdtempSync(join(tmpdir(), 'jarn-packed-'))
let packed: Awaited<ReturnType<typeof packForTests>>
let model: Awaited<ReturnType<typeof startScriptedModel>>

const LEASE = join(projectRoot, 'src/main/documents/samples/lease.docx')
/**
 * While one view replaces another, both can be on the page. Leaving out the one on its way out
 * keeps the selector from hitting a field that is about to vanish.
 */
const FIELD = '.notch-view:not(.notch-view-exit) :is([aria-label="Ask Jarn"], [aria-label="Ask a follow-up"])'

/** Whether the island shows its text field, has finished appearing and has the keyboard. */
const TAKES_TEXT = `document.querySelector('${FIELD}') !== null && !document.querySelector('.notch--enter') && document.hasFocus()`

// Packing reads the build, so the build has to come first.
beforeAll(async () => {
  if (!process.env.JARN_OUT) build(out)
  model = await startScriptedModel()
  packed = await packForTests(out, packFolder)
  // As "npm init" leaves one in the home folder, above an installed application.
  writeFileSync(join(packFolder, 'package.json'), '{ "type": "commonjs" }')
})
afterAll(async () => {
  await model.close()
  rmSync(packFolder, { recursive: true, force: true })
})

it('packs what the main process and the service import, and what macOS asks of an application', () => {
  const main = join(packed.application, 'out/main')
  const code = readdirSync(main, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.m?js$/.test(file))
    .map((file) => readFileSync(join(main, file), 'utf8'))
    .join('\n')
  const { dependencies, jarnAppId } = JSON.parse(
    readFileSync(join(packed.application, 'package.json'), 'utf8'),
  )
  // Finds dependencies that the code never names. A name counts only right after a double quote or
  // backtick and before one of these or a slash, so "fflate" and "fflate/browser" count for
  // fflate, but "fflate-extra" doesn't.
  expect(Object.keys(dependencies).filter((name) => !new RegExp(`["\`]${name}["\`/]`).test(code))).toEqual([])
  expect(jarnAppId).toBe('com.jarn.desktop')
  expect(plistString(packed.infoPlist, 'CFBundleIdentifier')).toBe(jarnAppId)
  expect(packed.infoPlist).toMatch(/<key>CFBundleURLSchemes<\/key>\s*<array>\s*<string>jarn</)
  // Without these texts macOS refuses the access silently. Version 13 knows only the short names.
  for (const name of ['Microphone', 'Calendars', 'CalendarsFullAccess', 'Reminders', 'RemindersFullAccess'])
    expect(plistString(packed.infoPlist, `NS${name}UsageDescription`)).not.toBe('')
  expect(packed.fuses[FuseV1Options.GrantFileProtocolExtraPrivileges]).toBe(FuseState.DISABLE)
  for (const file of [
    'resources/trayTemplate.png',
    'node_modules/@lydell/node-pty',
    'node_modules/@napi-rs',
    'node_modules/@vscode',
    'node_modules/heic-decode',
    'node_modules/libheif-js/libheif-wasm/libheif-bundle.js',
    'node_modules/read-excel-file/universal',
    'node_modules/fflate',
  ])
    expect(packed.isUnpacked(file)).toBe(true)
  const pdfFiles = (folder: string) =>
    readdirSync(join(packed.application, 'node_modules/pdfjs-dist', folder))
  // Only part of this library is packed: the legacy build with two files, without the ordinary
  // build, but with the character maps and the decoders that PDF files may need.
  expect(pdfFiles('.')).toContain('cmaps')
  expect(pdfFiles('.')).not.toContain('build')
  expect(pdfFiles('legacy/build').sort()).toEqual(['pdf.mjs', 'pdf.worker.mjs'])
  expect(pdfFiles('wasm')).toEqual(expect.arrayContaining(['jbig2.wasm', 'openjpeg.wasm']))
})

it.each(['darwin', 'win32'] as const)(
  'signs a new user up on %s, answers after a restart, and makes room for another application',
  async (system) => {
    const folder = tempFolder()
    const userData = join(folder, 'data')
    const settingsFile = join(userData, `${SETTINGS_STORE}.json`)
    const { application } = packed
    // Called twice with the same folder, so the second start finds what the first one stored.
    const start = () =>
      startOnFakeElectron({
        system,
        folder,
        application,
        entry: join(application, 'out/main/electron.js'),
        environment: { ...process.env, HOME: folder, JARN_USER_DATA: userData },
      })
    // Reads the variable 'jarn' at each call and so follows the restart. A page that isn't there
    // yet gives the error as text, which lets the polling go on instead of failing the test.
    const textOf = (page: string) => jarn.onPage(page, 'innerText', 'body').catch(String)

    mkdirSync(join(userData, 'service'), { recursive: true })
    writeFileSync(join(userData, 'service/settings.txt'), `JARN_MODEL_URL=${model.settings.url}\n`)
    // The scenes before the sign-in take a minute.
    writeFileSync(settingsFile, JSON.stringify({ liveSetupScene: 'setup', liveSetupStep: 'signin' }))
    let jarn = await start()
    await soon(() => textOf('stage.html')).toContain('Sign in to get started.')
    await jarn.onPage('stage.html', 'fill', '[name=email]', `${system}@example.com`)
    await jarn.onPage('stage.html', 'fill', '[name=password]', 'a good secret')
    await jarn.onPage('stage.html', 'press', '[name=password]', 'Enter')
    await soon(() => textOf('stage.html')).toContain('What should I call you?')
    // The application may be gone before it can confirm the choice, so an error here says nothing.
    // The next line decides: exit code 0 and no signal.
    await jarn.choose('Quit Jarn').catch(() => {})
    expect(await jarn.ended).toEqual([0, null])

    // Changed between the two runs, while no application has the file in use. The stored settings
    // are kept and only the end of the onboarding is added, so the sign-in survives.
    const settings = JSON.parse(readFileSync(settingsFile, 'utf8'))
    writeFileSync(settingsFile, JSON.stringify({ ...settings, onboardingCompleted: true }))
    jarn = await start()
    await soon(() =>
      jarn
        .choose('Open Jarn')
        .then(() => true)
        .catch(() => false),
    ).toBe(true)
    await soon(() => jarn.onPage('island.html', 'evaluate', TAKES_TEXT).catch(String)).toBe(true)
    async function askFor(ask: string, answer: string) {
      // The text is filled in once and only Enter is repeated, so an ask that was taken isn't
      // typed again by a later try.
      await jarn.onPage('island.html', 'fill', FIELD, ask)
      await soon(async () => {
        // The island gives an ask back until the character's page has loaded, and ignores an empty one.
        await jarn.onPage('island.html', 'press', FIELD, 'Enter', { timeout: 1000 }).catch(() => {})
        return textOf('island.html')
      }).toContain(answer)
    }
    await askFor('what is 17 times 23?', '391')
    // From the model, which only the settings of the package's own service name.
    await askFor('recall my locker', 'I remember nothing about that.')
    mkdirSync(join(folder, 'Documents'), { recursive: true })
    copyFileSync(LEASE, join(folder, 'Documents/lease.docx'))
    const read = wireStep({ id: 's0', tool: 'files', action: 'read', target: '~/Documents/lease.docx' })
    // The first reply reads the lease and asks for another turn with 'continue'; the second reply
    // answers in that turn. The request of that turn must then hold the sentence from the lease,
    // which shows that the packed code can read Word documents.
    model.queue(
      {
        json: wirePlan({
          interpretation: emptyInterpretation('answer', 'answer'),
          steps: [read],
          next: 'continue',
        }),
      },
      answerWith('Nine weeks.'),
    )
    await askFor('how much notice does my lease need?', 'Nine weeks.')
    expect(model.requests('plan').at(-1)!.text).toContain('The notice period is nine weeks.')
    model.reset()
    // Nobody reads the reports at the package's own service.
    const report = `jarn.submitDiagReport({ note: 'It was slow.' })`
    expect(await jarn.onPage('island.html', 'evaluate', report)).toMatchObject({ ok: true, saved: true })
    expect(readdirSync(join(userData, 'logs')).join()).toContain('problem-report-')
    // Each try opens the island anew and then leaves it, because a try in which it stayed open
    // proves nothing about the next.
    await soon(async () => {
      await jarn.choose('Open Jarn')
      // The island stays if it loses the keyboard right after it was opened.
      await sleep(1000)
      await jarn.leave()
      await sleep(1000)
      return jarn.onPage('island.html', 'isVisible', '.notch-root--unrevealed')
    }).toBe(true)
    await jarn.close()
  },
)
