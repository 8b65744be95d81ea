// Makes the packages that people install: a disk image and an archive on a Mac, an installer on Windows.
import { rmSync } from 'node:fs'
import { join, relative } from 'node:path'
import { build as buildInstaller, Platform } from 'electron-builder'
import sharp from 'sharp'
import { readSpeechSettings } from '../service/environment.ts'
import { messageOf } from '../src/shared/util/message-of.ts'
import { installerConfiguration } from './installer/configuration.ts'
import { buildNativeHelper, isHelperTarget } from './native-helper.ts'
import { build, giveUp, projectRoot } from './prepare.ts'
import { addVoice, setupTexts } from './setup-voice.ts'

const system = `${process.platform}-${process.arch}`
if (!isHelperTarget(system))
  giveUp('Run this on a Mac or on Windows: each makes the packages for its own system.')

await buildNativeHelper(system, join(projectRoot, 'resources')).catch((error) =>
  giveUp(`The native helper could not be built: ${error.message}`),
)
// Not the folder of `npm start`, whose build may have been made with other variables.
const folder = join(projectRoot, 'out/release')
rmSync(folder, { recursive: true, force: true })
build(folder)
const clips = await addVoice({
  cache: join(projectRoot, 'out/setup-voice'),
  pages: join(folder, 'renderer'),
  speech: readSpeechSettings(process.env),
  texts: await setupTexts(),
}).catch((error) => {
  // Unlike the helper and the packing, the voice may fail: the count becomes 0, the hint below is
  // printed and the packages are still made.
  console.warn(`The voice failed: ${messageOf(error)}`)
  return 0
})
if (clips === 0)
  console.log('The setup has no voice before the user signs in: set JARN_SPEECH_KEY, as for the service.')
/**
 * Written after the folder was emptied, or it would be lost. The configuration's filter takes only
 * `main`, `preload` and `renderer` from there, so this picture stays out of the application's
 * files.
 */
const icon = join(folder, 'icon.png')
await sharp(join(projectRoot, 'build/icon.svg')).resize(1024).toFile(icon)
/**
 * Other systems have given up above, so whatever isn't a Mac here is Windows. With `never`,
 * nothing is uploaded even when an update address is configured.
 */
const files = await buildInstaller({
  targets: (process.platform === 'darwin' ? Platform.MAC : Platform.WINDOWS).createTarget(),
  projectDir: projectRoot,
  publish: 'never',
  config: installerConfiguration({
    build: relative(projectRoot, folder),
    icon,
    environment: process.env,
  }),
}).catch((error) => giveUp(`The packages could not be made: ${error.message}`))
console.log(['Made:', ...files].join('\n'))
