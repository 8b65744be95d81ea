import { ask, type Session } from '../session.ts'

const EXIT_CODE = 3

/** Prints why the screen can't be watched, and ends the program. */
export function refuseToWatch(line: object): Promise<never> {
  process.stdout.write(`${JSON.stringify(line)}\n`, () => process.exit(EXIT_CODE))
  return new Promise(() => {})
}

/** Returns the word for the permission that is missing. */
export async function missingPermission(
  session: Session,
  needed: readonly ('screen' | 'ax')[],
): Promise<string | undefined> {
  const permissions = await ask(session, 'permcheck')
  const missing = needed.find((each) => permissions[each] !== 'granted')
  return missing && { screen: 'screen-recording-denied', ax: 'accessibility-denied' }[missing]
}
