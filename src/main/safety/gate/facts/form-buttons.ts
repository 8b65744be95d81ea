// Buttons that may send or order what a form holds. Where no text waits to be sent, they only open a form or turn a page.

import { onlyWordsOf, wordsOf } from '../../../../shared/safety/press/label-words.ts'

/** German and Dutch name the object first: "Konto erstellen". */
const labels = (first: readonly string[], last: string) =>
  new RegExp(`^(?:${first.join('|')})(?!\\p{L})|(?<!\\p{L})(?:${last})[\\s.!…>→]*$`, 'iu')

const TURNS_PAGE = labels(['next|continue', 'continuer|continuar|continua'], 'fortfahren|doorgaan')

const SIGNS_UP = labels(
  [
    'register|sign (?:me )?up|join|enroll?|create (?:an? |my |your )?(?:new )?account',
    "s[’']inscrire|créer (?:un |mon )?compte",
    'registrarse|inscribirse|crear (?:una |mi )?cuenta',
    'registrati|iscriviti|crea (?:un )?account',
    'registrar-se|inscrever-se|criar (?:uma )?conta',
    'zarejestruj|zapisz się|załóż konto|(?:za)?registrovat|registrera|registrer|tilmeld|rekisteröidy|regisztráció|înregistrează-te',
    'kayıt ol|üye ol|зарегистрироваться|зареєструватися|εγγραφή|הרשמה|إنشاء حساب|đăng ký|daftar(?! isi)',
    '(?:会員)?登録(?:する)?|(?:立即)?注册|註冊|报名|報名|(?:회원)?가입(?:하기)?',
  ],
  'registrieren|anmelden|beitreten|konto erstellen|registreren|inschrijven|aanmelden|account aanmaken',
)

/** `press-effect.ts` knows the words that always pay or send. These also store a choice, or lead to an order. */
const ENDS_FORM = labels(
  [
    'apply|finish|confirm|complete|finali[sz]e|book|bid|renew|upgrade|(?:pre-?)?order(?! (?:by|history|status)\\b)',
    '(?:make|secure|(?:go|proceed) to) (?:an? |the |my |your )?(?:booking|reservation)',
    'confirmer|valider|terminer|finaliser|postuler|louer',
    'confirmar|finalizar|terminar|completar|alquilar',
    'conferma|completa|termina|noleggia',
    'concluir|alugar',
    'rezerwuj|reserver|reservera|rezervă|rezervuji|foglalás|lefoglalom|(?:ik )?(?:boek|reserveer)|ich (?:buche|reserviere)',
    'potwierdź|potvrdit|potvrdiť|bekräfta|bekræft|bekreft|vahvista|megerősítés|confirmă|onayla|подтвердить|підтвердити|επιβεβαίωση|אישור|تأكيد|xác nhận',
  ],
  'zur buchung|bestätigen|abschließen|bewerben|mieten|bevestigen|afronden|solliciteren|reserveren|huren',
)

/** A hotel's "Check-out date" does not. */
const LEADS_TO_ORDER =
  /^(?:(?:go|proceed) to )?(?:(?:secure|express|guest) )?(?:check ?out|payment)(?: now| as (?:a )?guest)?[\s.!…>→]*$|(?<!\p{L})(?:zur (?:kasse|zahlung)|au paiement|al pago|al pagamento|para o pagamento|naar betaling|afrekenen)(?!\p{L})|予約|预约|預約|预定|订房|예약|จอง/iu

const BOOKS = /^book(?: (?:an?|it|the|this|your|room|table|hotel|flight|stay)\b.*)?[\s.!…>→]*$/i

/** Each page of a long form may have such a button. */
export const turnsPage = (label = ''): boolean => TURNS_PAGE.test(label)
/** "Book" or "Book a table", but not "Book reviews". */
export const books = (label = ''): boolean => BOOKS.test(label)
export const signsUp = (label = ''): boolean => SIGNS_UP.test(label)

const CONFIRMS = wordsOf('confirm')
const ONLY_CONFIRMS = onlyWordsOf('confirm')
const wordsIn = (label: string) => label.match(/[\p{L}\p{M}]+/gu) ?? []

/** "Confirm date" and "Datum bestätigen" name a part of the form. "Confirm" and "Confirm and register" may send it. */
export const confirmsPart = (label = ''): boolean =>
  CONFIRMS.test(label) &&
  wordsIn(label).some((word) => !ONLY_CONFIRMS.test(word)) &&
  !wordsIn(label).some((word) => !CONFIRMS.test(word) && mayEndForm(word))

export const mayEndForm = (label = ''): boolean =>
  [TURNS_PAGE, SIGNS_UP, ENDS_FORM, LEADS_TO_ORDER].some((pattern) => pattern.test(label))
