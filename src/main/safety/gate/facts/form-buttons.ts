// Buttons that may send or order what a form holds. Where no text waits to be sent, they only open a form or turn a page.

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
  ],
  'registrieren|anmelden|beitreten|konto erstellen|registreren|inschrijven|aanmelden|account aanmaken',
)

/** `press-effect.ts` knows the words that always pay or send. These also store a choice, or lead to an order. */
const ENDS_FORM = labels(
  [
    'apply|finish|confirm|complete|book|bid|renew|upgrade|order(?! (?:by|history|status)\\b)',
    'confirmer|valider|terminer|finaliser|postuler|louer',
    'confirmar|finalizar|terminar|completar|alquilar',
    'conferma|completa|termina|noleggia',
    'concluir|alugar',
    'rezerwuj|reserver|reservera|rezervă|foglalás',
  ],
  'bestätigen|abschließen|bewerben|mieten|bevestigen|afronden|solliciteren|reserveren|huren',
)

/** A hotel's "Check-out date" does not. */
const LEADS_TO_ORDER =
  /^(?:(?:go|proceed) to )?(?:secure )?(?:check ?out|payment)(?: now)?[\s.!…>→]*$|(?<!\p{L})(?:zur (?:kasse|zahlung)|au paiement|al pago|al pagamento|para o pagamento|naar betaling|afrekenen)(?!\p{L})|予約|예약|จอง/iu

/** Each page of a long form may have such a button. */
export const turnsPage = (label = ''): boolean => TURNS_PAGE.test(label)
export const signsUp = (label = ''): boolean => SIGNS_UP.test(label)
export const mayEndForm = (label = ''): boolean =>
  [TURNS_PAGE, SIGNS_UP, ENDS_FORM, LEADS_TO_ORDER].some((pattern) => pattern.test(label))
