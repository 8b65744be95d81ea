/*
 * Recognises asks for a prompt to be written as text, as opposed to asks that send one, ask about
 * one or use the word in another sense. The ask is stripped of filler and must contain the noun.
 * One match among the veto patterns is then enough to reject it, and only what is left is tested
 * against the patterns that accept.
 */
import { stripLeadFiller } from '../../../../shared/asks/lead-ins.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const MAX_ASK_CHARS = 2000

const NOUN_RE = phrase`\bprompts?\b`
const QUESTION_LEAD_RE = phrase`^(?:what|which|who|why|when|where|how|is|are|was|does|did|do (?:you|I)|should)\b`
const LEARN_RE = phrase`\b(?:teach me|show me how|explain how|learn (?:how|about|to)|tips (?:for|on))\b`
const PROMPT_AS_VERB_RE = phrase`(?:^|\b(?:to|you|please|and|then) )prompt (?:me|him|her|them|us|it|the|claude|codex|chatgpt)\b`
const UI_PROMPT_RE = phrase`\b(?:command|terminal|shell|bash|zsh|password|permission|login|sign-in|confirmation|uac) prompts?\b`
const PROMPT_COMPOUND_RE = phrase`\bprompts?[ -](?:engineer(?:ing)?|injection|library|folder|file|box|field|bar|window|history|caching)\b`
/** "A prompt reply" */
const PROMPT_AS_ADJECTIVE_RE = phrase`\bprompt (?:answer|apology|delivery|payment|refund|repl(?:y|ies)|response|reminder|thank[ -]you)\b`
/** Those that people answer themselves. */
const FOR_PEOPLE_RE = phrase`\b(?:conversation|diary|discussion|drawing|essay|journal(?:l?ing)?|reflection|story|writing) prompts?\b`
const PROMPT_ASK_RE = phrase`
  \b(?:write|draft|compose|craft|create|make|generate|give me|come up with|put together|I (?:need|want|would like))\b
  [^.!?]{0,60}?\bprompts?\b`
const BARE_NOUN_PHRASE_RE = phrase`^(?:an? |some )?(?:[\w-]+ ){0,2}prompts? (?:for|to|that|about)\b`
const OTHER_VERB_RE = phrase`^(?:run|send|paste|copy|open|find|delete|use|read|show|save)\b`
const FOLLOW_ON_ACTION_RE = phrase`(?:\b(?:and|then)|[,.;]) (?:then )?(?:send|paste|run|submit|put|type|enter|save|drop) (?:it|that|them|the prompt)\b`
/**
 * Text bound for a place is more than writing: "write a prompt in the terminal" would pass
 * PROMPT_ASK_RE but is vetoed by this pattern.
 */
const LIVE_DESTINATION_RE = phrase`
  \b(?:in|into|inside) (?:(?:the|my|this|that) (?:\w+ )?(?:terminal|session|chat|tab|window|editor|box|field)|
  claude|codex|cursor|chatgpt|terminal|here)\b`

const VETOES = [
  QUESTION_LEAD_RE,
  LEARN_RE,
  PROMPT_AS_VERB_RE,
  UI_PROMPT_RE,
  PROMPT_COMPOUND_RE,
  PROMPT_AS_ADJECTIVE_RE,
  FOR_PEOPLE_RE,
  FOLLOW_ON_ACTION_RE,
  LIVE_DESTINATION_RE,
]

/** Whether an ask wants a prompt written as text, and not sent or put anywhere. */
export function isPromptWritingAsk(said: string): boolean {
  // Filler must go first, because the patterns that begin with ^ would miss a question or a bare
  // noun phrase behind it.
  const ask = stripLeadFiller(oneLine(said))
  if (ask.length > MAX_ASK_CHARS || !NOUN_RE.test(ask) || VETOES.some((veto) => veto.test(ask))) return false
  // The bare form allows two words before the noun, so "open the prompt for Monday" would fit it.
  // OTHER_VERB_RE keeps such commands out.
  return PROMPT_ASK_RE.test(ask) || (BARE_NOUN_PHRASE_RE.test(ask) && !OTHER_VERB_RE.test(ask))
}
