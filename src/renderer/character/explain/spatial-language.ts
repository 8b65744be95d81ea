import { phrase } from '../../../shared/util/phrase-pattern.ts'

const SPATIAL_RE = phrase`
  \b(?:here|over there|(?:this|that|these|those) (?:is|are|one|ones|part|area|line|arrow|circle|box|button|corner|side|spot)|
  (?:I(?:'ve| have)? )?(?:circled|highlighted|marked|drawn|drew)|I(?:'m| am) (?:pointing|drawing|circling)|
  (?:the|my) (?:arrow|circle|pointer)|look at|as you can see)\b`

/** Whether a line makes sense only with its mark on the screen. */
export const hasSpatialLanguage = (line: string): boolean => SPATIAL_RE.test(line)
