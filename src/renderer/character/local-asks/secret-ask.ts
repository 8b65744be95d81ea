import { isSecretAsk } from '../../../shared/safety/secret-ask.ts'

export const SECRET_ASK_LINE =
  "That looks like a key, so I didn't keep it or send it. Paste keys in the Connections window."

type IslandSurface = Partial<Pick<Window['jarn'], 'islandShow' | 'islandUpdate'>>

/** Returns true and shows the refusal when an ask holds a key. The caller then drops the ask unread. */
export function refuseSecretAsk(
  ask: string,
  source: string,
  surface: IslandSurface | undefined = globalThis.window?.jarn,
): boolean {
  if (!isSecretAsk(ask)) return false
  console.log(
    `[jarn-guide] key-shaped ask from ${source}: not kept, not sent; told the user to paste it in Connections`,
  )
  const show = async () => surface?.islandShow?.()
  const update = async () =>
    surface?.islandUpdate?.({
      answer: SECRET_ASK_LINE,
      answerTitle: '',
      transcript: '',
      answerSections: [],
      answerChips: [],
      answerLinks: [],
      thinking: false,
      speaking: false,
      listening: false,
      review: false,
    })
  // The ask is dropped whether or not the island can show why.
  void Promise.allSettled([show(), update()])
  return true
}
