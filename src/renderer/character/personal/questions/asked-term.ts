import { rootOf } from '../../../../shared/memory/keywords.ts'
import { escapeRegExp, phrase } from '../../../../shared/util/phrase-pattern.ts'

/** "What's my birthday" is about nobody called "What". */
const NO_OWNER = "(?:what|when|where|who|how|it|that|there|here)['’]s "

export type AskedTerm = ReturnType<typeof createAskedTerm>

/** A word of an ask, with the patterns that compare it with a memory. Built once, because there are many memories. */
export function createAskedTerm(word: string, ask: string) {
  const thing = escapeRegExp(word)
  const ownerRe = new RegExp(
    `(?<!\\S)(?!${NO_OWNER})(\\S+)['’]s (?:[\\w-]+ )?${thing}|\\b(?:my|our) ${thing}`,
    'i',
  )
  const ownThingRe = new RegExp(
    `\\b(?:(?:my|our)(?: [\\w-]+)?|i|user|(?:i|we)(?:['’]m|['’]re| am| are)|(?:i|we)(?: have|['’]ve got| own)(?: [\\w-]+){0,2}) ${thing}`,
    'i',
  )
  // "My car is parked on level 3" does answer "where I parked".
  const forms: [own: RegExp, others: string][] = [
    [phrase`\b(?:i|we)(?:'m|'re| am| are) ${new RegExp(thing)}\b`, `is ${thing}`],
    [phrase`\b(?:i|we) ${new RegExp(thing)}\b`, `${thing}s`],
  ]
  const verbs = forms.map(([own, form]) => {
    const others = new RegExp(`(?<!\\b(?:user|who|which|that|what)) ${form}\\b`, 'i')
    return { own, others, asksOwn: own.test(ask), asksOthers: others.test(ask) }
  })

  /** Whose thing a text speaks of: "anna" for "Anna's birthday", and "my" for the user's own. */
  function ownerIn(text: string): string | undefined {
    const found = ownerRe.exec(text)
    return found ? (found[1]?.toLowerCase().replace(/^user$/, 'my') ?? 'my') : undefined
  }
  const asked = ownerIn(ask)
  const asksOwnThing = ownThingRe.test(ask)

  function otherOwnerIn(text: string): string | undefined {
    const told = asked && ownerIn(text)
    return told === asked ? undefined : told
  }

  return {
    word,
    root: rootOf(word),

    /** Whether both texts name an owner of the thing, and not the same one. */
    hasOtherOwner: (text: string): boolean => !!otherOwnerIn(text),

    /** Whether both texts speak of the user's own thing: "my phone number" is not "my wife's phone number". */
    isOwnInBoth: (text: string): boolean => asksOwnThing && ownThingRe.test(text),

    /** Whether one speaks of the user and the other of somebody else: "where I work" and "My brother works at Contoso". */
    isAboutAnother(text: string): boolean {
      const told = otherOwnerIn(text)
      if (told && [told, asked].includes('my')) return true
      return verbs.some(
        ({ own, others, asksOwn, asksOthers }) =>
          (asksOwn && others.test(text)) || (asksOthers && own.test(text)),
      )
    },
  }
}
