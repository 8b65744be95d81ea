// Runs as a program: the service of a packaged application, in a utility process. Its folder holds the database and
// the settings.
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import type { OwnServiceCall, OwnServiceStart } from '../src/shared/backend/own-service.ts'
import { messageOf } from '../src/shared/util/message-of.ts'
import example from './.env.example?raw'
import { readServiceSettings } from './environment.ts'
import { startService } from './start.ts'

/** The application's tray opens the file under this name. */
const SETTINGS_PLACE = '“Service Settings”, in the menu of Jarn’s icon'

/** Set by the application. */
const {
  JARN_SERVICE_FOLDER: folder = '',
  JARN_SERVICE_SETTINGS: file = '',
  JARN_SERVICE_PORT: port,
  JARN_SERVICE_KEY: publicKey = '',
} = process.env

const { parentPort } = process as typeof process & {
  parentPort: { postMessage(message: OwnServiceStart | OwnServiceCall): void }
}

async function start(): Promise<OwnServiceStart> {
  try {
    // Other users of the computer can read neither the keys nor the database.
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    if (!existsSync(file)) writeFileSync(file, example, { mode: 0o600 })
    // Like the rest of a release, the service takes no keys or addresses from the environment.
    const settings = readServiceSettings({}, file)
    const service = await startService({
      port: Number(port),
      folder,
      publicKey,
      settingsPlace: SETTINGS_PLACE,
      openPage: (address) => parentPort.postMessage({ openPage: address }),
      ...settings,
    })
    return { port: service.port, hasLostAccounts: service.hasLostAccounts }
  } catch (error) {
    return { failure: messageOf(error) }
  }
}

parentPort.postMessage(await start())
