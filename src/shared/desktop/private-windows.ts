/** The words by which browsers mark their private windows. */

/** How Jarn's own lists of windows mark one whose title doesn't say it. */
export const PRIVATE_MARK = ' (Private Browsing)'

const CHROMIUM_BROWSERS =
  /^(?:arc|brave|browser$|chrome$|chromium|comet|dia|edge$|google chrome|microsoft edge|msedge|opera|vivaldi)\b/i
const FIREFOX_BROWSERS = /^(?:mozilla )?(?:firefox|floorp|librewolf|tor browser|waterfox|zen)\b/i
const SAFARI_BROWSERS = /^(?:orion|safari)/i

const ENGLISH_TITLE = /\bprivate browsing\b|\bincognito\b|\binprivate\b|[([]private[)\]]/i
const ENGLISH_LABEL = /^(?:private|private (?:browsing|window)|incognito|inprivate)(?: \(\d+\))?$/i

const plain = (text: string): string =>
  text
    .normalize()
    .replace(/\p{Cf}/gu, '')
    .trim()
    .toLowerCase()
const setOf = (list: string): ReadonlySet<string> => new Set(list.split('\n').map(plain))

/** In parentheses at the end of a title of Chrome and its kin, after the browser's name. */
const CHROMIUM_TITLES = setOf(`Incognito
ማንነትን የማያሳውቅ
التصفح المتخفي
Инкогнито
ছদ্মবেশী
Incògnit
Anonymní režim
Inkognito
anonym
Ανώνυμη περιήγηση
Incógnito
ناشناس
Navigation privée
છૂપી
גלישה בסתר
गुप्त
Anonimno
Inkognitó mód
Samaran
In incognito
シークレット モード
ಅದೃಶ್ಯ
시크릿 모드
Inkognito režīms
ആള്‍മാറാട്ടം
Modo anônimo
Navegação anónima
anonimni način
без архивирања
Hali fiche
மறைநிலை
అజ్ఞాతంగా
โหมดไม่ระบุตัวตน
Gizli mod
Анонімний перегляд
پوشیدگی
Ẩn danh
无痕
無痕模式
Privat
プライベート`)

/** On the button for profiles. The number of windows may follow in parentheses. */
const CHROMIUM_LABELS = setOf(`Incognito
ማንነት የማያሳውቅ
„Инкогнито“
ছদ্মবেশী মোড
Incògnit
Anonymní
Inkognito
Ανώνυμη περιήγηση
Incógnito
حالت ناشناس
Navigation privée
છૂપો મોડ
אנונימי
गुप्त
Anonimno
Inkognitó
Samaran
In incognito
シークレット
ಅಜ್ಞಾತ
시크릿 모드
Inkognito režimas
അദൃശ്യ മോഡ്
Anônima
Anônimas
Navegação anónima
Anonimni način
Без архивирања
Dirisha fiche
Madirisha fiche
மறைநிலைச் சாளரம்
மறைநிலைச் சாளரங்கள்
అజ్ఞాతం
ไม่ระบุตัวตน
Gizli mod
Вікно в режимі анонімного перегляду
Вікна в режимі анонімного перегляду
پوشیدگی
Ẩn danh
无痕模式
無痕視窗`)

/** These languages put the number of windows into the words. */
const COUNTED_LABEL =
  /^(?:نافذة واحدة|\d+ \p{L}+) للتصف[\p{L}\p{M}]+ المتخفي$|^(?:окно|\d+ \p{L}+) в режиме инкогнито$/u

/** At the end of a title after a dash in Firefox, and after a comma in Safari. */
const OTHER_TITLES = setOf(`Private Browsing
التصفح الخاص
Anonymní prohlížení
Privat browsing
Privater Modus
Ιδιωτική περιήγηση
Navegación privada
Yksityinen selaus
Navigation privée
גלישה פרטית
Privát böngészés
Navigazione anonima
プライベートブラウジング
사생활 보호 모드
Privat nettlesing
Privénavigatie
Tryb prywatny
Navegação privativa
Navigare privată
Приватный просмотр
Privat surfning
Gizli Gezinti
Приватний перегляд
隐私浏览
隱私瀏覽模式
隱私瀏覽
Privates Surfen
Przeglądanie prywatne
Anonymní procházení
プライベートブラウズ`)

const CHROMIUM_END =
  /(?:^|[-–—] )(?:google |microsoft )?(?:chrome(?: (?:beta|canary|dev|for testing))?|chromium|brave(?: browser)?|edge|opera(?: gx)?|vivaldi|arc|comet|dia|browser) ?[(（]([^()（）]+)[)）]$/
/** A window without a page has only Firefox's name before the words. */
const FIREFOX_END = /(?:^(?=.*mozilla firefox)| — )([^—]+)$/
const SAFARI_END = /[,，、،] ?([^,，、،]+)$/
/** Firefox on Windows has its name beside the words, in some languages with another word between them. */
const FIREFOX_NAME = /^mozilla firefox[ -]?|(?: de| של)? mozilla firefox$/

/** Whether private windows of this app may say so in another language. */
export const isPrivateBrowser = (app: string): boolean =>
  [CHROMIUM_BROWSERS, FIREFOX_BROWSERS, SAFARI_BROWSERS].some((browsers) => browsers.test(app))

/** Whether the title of an app's window says that it is private. Other words than the English ones count in a browser only. */
export function isPrivateTitle(given: string, app: string): boolean {
  if (ENGLISH_TITLE.test(given)) return true
  const title = plain(given)
  if (CHROMIUM_BROWSERS.test(app)) return CHROMIUM_TITLES.has(CHROMIUM_END.exec(title)?.[1] ?? '')
  if (FIREFOX_BROWSERS.test(app))
    return OTHER_TITLES.has(FIREFOX_END.exec(title)?.[1]?.replace(FIREFOX_NAME, '') ?? '')
  return SAFARI_BROWSERS.test(app) && OTHER_TITLES.has(SAFARI_END.exec(title)?.[1] ?? '')
}

/** Whether a control of an app's window is the mark of a private one, by its label. */
export function isPrivateLabel(given: string, app: string): boolean {
  if (ENGLISH_LABEL.test(given.trim())) return true
  const label = plain(given)
  if (FIREFOX_BROWSERS.test(app)) return OTHER_TITLES.has(label)
  const words = label.replace(/ ?[(（][^()（）]*\d[^()（）]*[)）]$/, '')
  return CHROMIUM_BROWSERS.test(app) && (CHROMIUM_LABELS.has(words) || COUNTED_LABEL.test(label))
}
