import { oneLine } from '../../../shared/util/one-line.ts'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'

const NAME_MIN = 3

/** Returns the application that a question asks about ("What is Linear?", "Is Figma installed?"), or "". */
export function isAppIdentityQuestion(question: string, apps: readonly string[]): string {
  const text = ` ${oneLine(question.replace(/[‘’]/g, "'"))} `
  const isAbout = (app: string) => {
    const name = `(?<!\\w)${escapeRegExp(app.trim())}(?!\\w)`
    return [
      `\\b(?:what's|whats|what is|what are) +(?:the |this )?${name}`,
      `\\bis +(?:the )?${name} +(?:an?|the|already|installed|open|something)\\b`,
      `${name}[^?]{0,60}?\\b(?:installed|(?:specific|separate|different|desktop|native|real) +app|browser tab|website|web app)\\b`,
      `\\b(?:do you have|have you got|did you mean)\\b[^?]{0,40}?${name}`,
    ].some((pattern) => new RegExp(pattern, 'i').test(text))
  }
  return apps.find((app) => app.trim().length >= NAME_MIN && isAbout(app)) ?? ''
}
