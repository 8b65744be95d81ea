const SCAN_CHARS = 12_000
const PROSE_MIN = 40
const HEAD_WORDS = 4

const CODE = /(```|~~~)[\s\S]*?(?:\1|$)|`[^`\n]*`/g
/** A box that is ticked stands before something done. */
const LIST_ITEM =
  /^[ \t]*(?:#{1,6}[ \t]+)?(?:\*\*)?(?:\d{1,2}[.)]|[-*+•]|(?:step|schritt|paso|étape) \d{1,2}[:.)]?)[ \t]+(?!\[x\])(?:\[ ?\][ \t]+)?(\S.*)$/i
const TABLE_ROW = /^[ \t]*\|[ \t]*(?:\d{1,2}[ \t]*\|[ \t]*)?([^\s|-].*)$/
/** In lower case only: "Stripe dashboard" begins no command. */
const COMMAND_LINE =
  /^(?:\$ |(?:[Rr]un:? )?(?:npm|pnpm|yarn|bun|npx|git|cd|curl|brew|docker|pip|python3?|node|export|vercel|supabase|stripe|gh|aws|gcloud) )/
/** What a person does in a web service's pages. */
const VERB =
  /\b(?:create|generate|add|copy|get|grab|find|enable|turn on|set up|set|register|configure|sign (?:up|in)|log in|open|go to|visit|connect|verify|invite|paste|put|update|upload|point|obtain|issue|rotate|request|choose|select|save|head)\b/i
/** The same in other languages, many of which put the verb last. */
const OTHER_VERB = new RegExp(
  [
    String.raw`(?<!\p{L})(?:${[
      '(?:erstell|kopier|aktivier|generier|registrier|hinterleg|leg|trag|füg|verbind|richt|öffn)en?|(?:anleg|eintrag|einricht|hinzufüg)en',
      '(?:crea|genera|agrega|copia|activa|habilita|verifica|configura|registra|conecta)r?|añad(?:e|ir)|abr(?:e|ir)|obt(?:én|ener)',
      '(?:cré|génér|ajout|copi|vérifi|configur|récupér|connect|enregistr)e[rz]?|active[rz]|ouvr(?:ez|ir)',
      '(?:cri|adicion|copi|ativ|configur|conect)(?:e|ar)|obtenha|acesse|aggiungi|attiva|apri',
    ].join('|')})(?!\p{L})`,
    '作成|追加|設定|登録|有効|コピー|取得|创建|添加|设置|配置|复制|启用|注册|获取|생성|추가|설정|복사',
  ].join('|'),
  'iu',
)
const SINGLE_STEP_VERB = /\b(?:create|generate|add|get|grab|copy|register|enable|obtain|issue)\b/i
/** A web service, or what only such a service gives. */
const SERVICE =
  /\b(?:(?:api|access|publishable|secret|service)[ -]keys?|(?:api|access|bot) tokens?|webhooks?|oauth (?:app|client)|client (?:id|secret)|dns|stripe|supabase|vercel|netlify|cloudflare|firebase|google cloud|aws|azure|github|gitlab|openai|anthropic|resend|sendgrid|mailgun|postmark|twilio|clerk|auth0|sentry|posthog|mixpanel|segment|algolia|mapbox|contentful|sanity|shopify|paypal|slack|discord|notion|airtable|heroku|railway|render|fly\.io|neon|planetscale|mongodb atlas|upstash|app store connect|play console|npm account)\b/i
/** Words for a service's pages, which also name pages of the user's own project. */
const PAGE =
  /\b(?:dashboard|console|portal|settings (?:page|tab)|developer (?:page|site)|control panel|domain)\b/i
const CODE_WORK =
  /\b(?:handlers?|tests? for|unit tests?|components?|middleware|migrations?|layout|validation|refactor\w*|readme)\b/i
const URL_SHAPE =
  /\bhttps?:\/\/(?!localhost|127\.)\S+|(?<![/\w.-])(?!localhost)[a-z\d-]+(?:\.[a-z\d-]+)+\/\S+/i
const ASKS_USER =
  /\?\s*$|\b(?:would you like|do you want|should i|shall i|want me to|let me know (?:which|whether|if you(?:'d| would| want| prefer))|which (?:one|option)|can you (?:confirm|tell))\b/im
const SUGGESTS =
  /\b(?:(?:might|may|could) (?:want to )?(?:consider|add|try)|(?:possible|potential|future|optional) (?:\w+ )?(?:improvements?|enhancements?|additions?|ideas?|steps?|follow-ups?)|next i (?:can|could)|ideas? for|nice to have|if you(?:'d| would)? (?:like|want) to (?:go|take|extend))\b/i
const USER_MUST =
  /\b(?:you(?:'ll| will)? (?:still )?(?:need to|have to|must|should)|you still|need(?:s)? (?:from )?you\b|(?:left|remaining) (?:for you|steps?)|steps? left|manual(?:ly)?|by hand|before (?:it|this|you can)|on your (?:side|end)|one-time setup|to finish|musst du|du musst|müssen sie|noch selbst|te quedan?|tienes que|debes|(?:vous|te) reste|vous devez|tu dois|você precisa|devi)\b|してください|你需要|您需要/i
const NEXT_STEPS = /\b(?:next|setup) steps?\b/i

interface SetupListResult {
  pass: boolean
  steps: number
  reason: 'empty' | 'code-only' | 'too-few-steps' | 'asks-user' | 'ok'
}

const headOf = (item: string) => item.split(/\s+/).slice(0, HEAD_WORDS).join(' ')

const isAct = (item: string) =>
  !COMMAND_LINE.test(item) &&
  (VERB.test(headOf(item)) || OTHER_VERB.test(item)) &&
  (!CODE_WORK.test(item) || URL_SHAPE.test(item))

/** The lines that tell the user to do something in a web service, each with the line that names the service. */
function stepsIn(prose: string, userMust: boolean): { item: string; place: string }[] {
  let place = ''
  return prose.split('\n').flatMap((line) => {
    const found = LIST_ITEM.exec(line)?.[1] ?? (userMust ? TABLE_ROW.exec(line)?.[1] : undefined)
    const item = (found ?? line).replace(/[*_]+/g, '')
    const names = [SERVICE, PAGE, URL_SHAPE].some((shape) => shape.test(item))
    // "In the Stripe dashboard:" also names the service of the items below it.
    if (names) place = item
    else if (!found && item.trim()) place = ''
    return found && isAct(item) && (names || (userMust && place)) ? { item, place } : []
  })
}

/** Whether an agent's reply looks like a list of things that the user must do in web services. */
export function prefilterSetupSteps(reply: string): SetupListResult {
  const text = reply.slice(0, SCAN_CHARS).replaceAll('’', "'")
  const fail = (reason: SetupListResult['reason'], steps = 0) => ({ pass: false, steps, reason })
  if (!text.trim()) return fail('empty')
  const prose = text.replace(CODE, ' ')
  if (prose.replace(/\s/g, '').length < PROSE_MIN) return fail('code-only')
  const userMust = USER_MUST.test(prose)
  const found = stepsIn(prose, userMust)
  const steps = found.some(({ place }) => SERVICE.test(place) || URL_SHAPE.test(place)) ? found : []
  const hasUrlStep = steps.some(({ item }) => SINGLE_STEP_VERB.test(headOf(item)) && URL_SHAPE.test(item))
  if (steps.length < 2 && !(steps.length === 1 && hasUrlStep)) return fail('too-few-steps', steps.length)
  const isChoice = SUGGESTS.test(prose) || (ASKS_USER.test(prose) && !NEXT_STEPS.test(prose))
  if (isChoice && !userMust) return fail('asks-user', steps.length)
  return { pass: true, steps: steps.length, reason: 'ok' }
}
