import { phrase } from '../../util/phrase-pattern.ts'

const TRAVEL_RE = phrase`\b(?:airlines?|airport|boarding|bus|cruise|departs?|ferry|flights?|fly (?:from|to|out)|lounge|plane)\b`
const IN_APP_RE = phrase`\b(?:(?:in|into) (?:my|the|a)|open(?: (?:my|the|a))?|use|using) terminal\b`

/** Whether "terminal" is the building, as in "which terminal does my flight leave from", and not the app. */
export const meansTravelTerminal = (ask: string): boolean => TRAVEL_RE.test(ask) && !IN_APP_RE.test(ask)
