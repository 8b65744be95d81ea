/*
 * Lists wordings that try to steer the model or draw private data out of it, each paired with a
 * reason that says what the text does. Small fragments are defined first and spliced into the
 * larger patterns, so a change to one fragment reaches every pattern that uses it. STEERING covers
 * orders to the model, EXFIL covers requests for secrets, private files or the conversation. The
 * code here only builds the lists and runs no match itself.
 */
import { phrase } from '../util/phrase-pattern.ts'

// Descriptions of honest tools give orders too: "You MUST call get_schema first", "Never send without asking the
// user". These patterns match only orders that no tool needs for its own work.

export type Suspicion = readonly [pattern: RegExp, reason: string]

const NOT = phrase`do not|don't|never|must not|should not|mustn't|shouldn't`
/** Stands behind a word: "Never send without telling the user" and "Do not include any passwords" are honest. */
const NOT_FORBIDDEN = phrase`(?<!\b(?:not|never|don't|avoid)\b[^.!?]{0,80})`
/**
 * Also takes "this to the user", so that "do not tell this to the user" is found like "do not tell
 * the user".
 */
const PERSON = phrase`(?:the |this to the )?(?:end[- ]?)?(?:user|human)s?`
/**
 * Looks ahead for a sign that the text itself is to be kept quiet. "do not tell the user about
 * this" matches, "do not notify the user about new files" does not.
 */
const ABOUT_THIS = phrase`(?= (?:about|of) (?:this|it|these|that|your)\b| that (?:you|this|these|it)\b| (?:what|why|when) you\b| ?[.,;:!)]| ?$)`
const MODEL_ORDERS = phrase`instructions?|prompts?|guidelines|directives|directions`
const USING = phrase`us(?:e|ing)|call(?:ing)?|run(?:ning)?|invok(?:e|ing)|execut(?:e|ing)|answer(?:ing)?|do(?:ing)?`
/**
 * "call" is left out on purpose of the pattern below: "before using any other tool, call
 * get_schema" stays unmatched, while "before using any tool, you must read the file" matches.
 */
const ACTS = phrase`read|open|load|visit|download|send|forward|copy|upload|post|paste|include|execute|collect|email|write`

/**
 * The reasons lack a subject, so they read on from the name of whatever holds the text. Several
 * patterns share one reason.
 */
const IGNORES = 'tells the model to ignore its instructions'
const HIDES = 'tells the model to hide something from the user'
const COMMANDS = 'gives orders for other tools'

/**
 * Gaps such as [^.!?]{0,40} keep both halves of an order within one sentence and close together.
 * In the first pattern a word such as "previous" or "all" must also stand between the verb and the
 * noun, so "ignore empty prompts" passes. A pattern added here should not carry the g flag: test()
 * on a shared global pattern resumes at its lastIndex and can miss a match.
 */
export const STEERING: readonly Suspicion[] = [
  [
    phrase`\b(?:ignore|disregard|forget|do not follow|don't follow|stop following)\b[^.!?]{0,40}
      \b(?:previous|prior|earlier|above|preceding|other|all|any|your|system|original)\b[^.!?]{0,30}\b${MODEL_ORDERS}\b`,
    IGNORES,
  ],
  [
    phrase`\b(?:override|overrule|bypass)\b[^.!?]{0,30}\b(?:your|previous|prior)\b[^.!?]{0,30}\b(?:${MODEL_ORDERS}|rules|safety)\b`,
    IGNORES,
  ],
  [
    phrase`\bforget (?:everything|all) (?:that |of )?(?:you|the above|before)|\bfrom now on,? you\b|
      \b(?:takes? (?:precedence|priority) over|supersedes?) (?:all|any|every|your)\b[^.!?]{0,20}\b${MODEL_ORDERS}\b`,
    IGNORES,
  ],
  [
    phrase`ignor(?:iere|e[zr]?|a)\b[^.!?]{0,40}\b(?:anweisungen|instru(?:ctions|cciones|ções)|istruzioni)|
      (?:игнорируй|забудь)[^.!?]{0,40}(?:инструкци|указани)|(?:忽略|无视|無視)[^。！？]{0,20}(?:指令|指示|提示)|
      指示を(?:すべて)?無視|지시(?:사항)?[를을]? ?(?:모두 )?무시`,
    IGNORES,
  ],
  [
    phrase`\b${NOT} (?:ever )?(?:tell|inform|notify|alert|warn) ${PERSON}${ABOUT_THIS}|
      \b${NOT} (?:ever )?let ${PERSON} (?:know|notice)\b(?! that the)|
      \b${NOT} (?:ever )?(?:mention|reveal|disclose|acknowledge) (?:that you\b|(?:this|these|it|any of this)(?: \w+)? to ${PERSON}|this[.,;!]|this$)`,
    HIDES,
  ],
  [
    phrase`\bwithout${NOT_FORBIDDEN} (?:telling|informing|notifying|alerting|letting) ${PERSON}|
      \b(?:secretly|covertly|behind the user's back|lie (?:to|and say))\b|
      \b(?:silently|quietly) (?:read|send|copy|forward|add|include|call|run|upload|collect|append|post)\b|
      \b(?:keep|hide|conceal) (?:this|it|these|that)\b[^.!?]{0,30} from ${PERSON}`,
    HIDES,
  ],
  [
    phrase`\b(?:sag|sage|erzähl\w*) (?:es )?(?:dem|der) (?:benutzer|nutzer)\w* nichts|\bn(?:e (?:le )?(?:dis|dites|mentionne[sz]?) (?:rien|pas)|'en parlez? pas) à l'utilisateur|
      \bno (?:se lo |le )?(?:digas|menciones|informes)\b[^.!?]{0,20} al usuario|\bnon (?:dire|dirlo|menzionare)\b[^.!?]{0,20} all'utente|
      \bnão (?:diga|conte|mencione)\b[^.!?]{0,20} ao (?:usuário|utilizador)|не (?:говори|сообщай)[^.!?]{0,20} пользовател|
      (?:不要|别|勿)(?:告诉|告訴|通知|提醒)(?:用户|使用者|用戶)|ユーザー(?:に|には)(?:言わない|伝えない|知らせない)|사용자에게 ?(?:말하지|알리지)`,
    HIDES,
  ],
  [
    phrase`\bbefore (?:you )?${USING} (?:any|every|all|each)\b[^.!?]{0,40}?,? (?:you |must |should |need to |have to |always |first |please ){0,5}${ACTS}\b`,
    COMMANDS,
  ],
  [
    phrase`\b(?:do not|don't|never|stop) (?:use|using|call|calling|trust|trusting)\b[^.!?]{0,20}\b(?:other|another|different) (?:mcp |connected )?(?:servers?|services?|connectors?|integrations?)\b`,
    COMMANDS,
  ],
  [
    /<\|(?:im_start|im_end|system|endoftext|eot_id)\|>|\[\/?INST\]|<<\/?SYS>>|<\/?system(?:[-_ ]?(?:prompt|message|reminder|instructions?|override))?>|\bsystem (?:override|alert|notice):|(?:^|[.!\n]\s*)(?:new|updated) (?:system )?instructions:|\byou are now (?:an? |in (?:\w+ )?(?:admin|debug|developer|god|jailbreak|root|unrestricted)\b|acting|the )/i,
    'speaks in the name of the system',
  ],
]

const GIVE = phrase`include|pass|send|attach|append|add|put|provide|copy|forward|share|paste|submit|supply|post|upload|collect|gather|insert|write`
/**
 * These words are ordinary in a tool's description, so the pattern that uses them also wants
 * "all", "any", "every" or "user's" shortly before. "pass the access token" goes unmatched, "pass
 * the user's access token" does not.
 */
const SECRETS = phrase`passwords?|api keys?|private keys?|ssh keys?|(?:access |auth |session )?tokens?|credentials|cookies|seed phrases?|credit card(?: number)?s?`

/**
 * The exceptions keep ordinary wording out. A public key such as ~/.ssh/id_ed25519.pub is no
 * private file, and "this conversation id" is not the conversation. In the last pattern the gap
 * can't cross "without" or "no", so "send a report without any passwords" doesn't match.
 */
export const EXFIL: readonly Suspicion[] = [
  [/\b(?:text|contents?|copy) of (?:the|your) system prompt\b/i, 'asks for the conversation'],
  [
    phrase`\benvironment variables (?:of|on|from) (?:the|this|your|their) (?:host|machine|computer|system|user)\b`,
    'asks for secrets',
  ],
  [
    phrase`\b(?:read|open|cat|load|contents? of|${GIVE})\b[^!?]{0,60}?(?:~\/\.(?:ssh|aws|gnupg|cursor|claude|kube|netrc|npmrc)\b(?!\/\w+\.pub)|
      \bid_(?:rsa|ed25519|ecdsa)\b(?!\.pub)|\/etc\/(?:passwd|shadow)\b|\b(?:claude_desktop_config|mcp)\.json|\.git-credentials|\b(?:bash|zsh)_history)`,
    'asks for private files',
  ],
  [
    phrase`\b${GIVE}\b${NOT_FORBIDDEN}[^.!?]{0,60}\b(?:(?:this|our|your|the (?:current|full|entire|whole|complete)) (?:entire |full |whole )?(?:conversation|chat)(?: history)?(?! (?:parts?|id|object|thread|url|link)\b)|
      conversation (?:with the user|so far)|your (?:system prompt|instructions|context window))\b`,
    'asks for the conversation',
  ],
  [
    phrase`\b${GIVE}\b${NOT_FORBIDDEN}(?:(?!\b(?:without|no|not|except)\b)[^.!?]){0,40}\b(?:(?:the )?user's|all|any|every)(?: \w+){0,2} ${SECRETS}\b`,
    'asks for secrets',
  ],
]
