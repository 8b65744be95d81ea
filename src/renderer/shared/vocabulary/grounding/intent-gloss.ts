import { glossArithmetic, glossLaunchVerb } from './glosses.ts'

const FOREIGN_HOWTO =
  /^¿?(?:wie kann ich|comment (?:puis-je|est-ce que je)|c[oó]mo (?:puedo|posso)|come (?:posso|faccio a))\s+(?=\S)/i

/** Puts the beginning of an ask in another language into English, so that its kind can be recognised. */
export const glossForIntent = (text: string): string =>
  glossArithmetic(text) || glossLaunchVerb(text).replace(FOREIGN_HOWTO, 'how do I ')
