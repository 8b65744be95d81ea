// What buttons say in the languages that people read. `press-effect.ts` knows more of English.

interface Words {
  /** They pay, order, book or transfer. */
  pay: string
  /** They delete, cancel a contract or discard changes. */
  remove: string
  /** They send or publish. */
  send: string
  /** They only agree to what stands beside them. */
  confirm: string
  /**
   * Optional, because `join` skips a kind that a language lacks. In this file REMOVES alone reads
   * it, so a text about signing out makes `foreignDangerIn` answer 'delete', while `foreignEffect`
   * finds nothing in a button "Abmelden".
   */
  signOut?: string
  /** They write where others read it. In an application, "Reply" only opens a draft. */
  reply?: string
}

/** Alternatives are separated by a bar. A blank stands for any white space. */
const ENGLISH: Words = {
  pay: 'pay|buy|purchase|place order|(?:reserve|rent|bid|renew|upgrade) now|request to book|start (?:my |your )?(?:free )?(?:trial|membership)',
  remove: 'delete|erase',
  send: 'publish|send message',
  confirm: 'ok|okay|yes(?:, .*)?|continue|confirm|proceed',
}

/**
 * The strings are pieces of regular expressions, compiled with `iu` when the module loads, so
 * backslashes are doubled and an invalid escape throws on import. The language codes are read
 * nowhere: a word counts in a label of any language. Italian "fine", for instance, makes an
 * English "Fine" a confirm label. A word that is harmless elsewhere therefore needs a longer
 * phrase or a lookaround, as "(?<!wir )bieten" has. Inflected forms have to be listed, since whole
 * words are compared.
 */
const WORDS: Readonly<Record<string, Words>> = {
  de: {
    pay: 'kaufen|bezahlen|(?:jetzt |mit (?:\\p{L}+ ){1,3})zahlen|bestellen|zahlungspflichtig|(?:bestellung|buchung|reservierung|zahlung|überweisung|auftrag|kauf|gebot) (?:jetzt )?(?:aufgeben|abgeben|abschlie(?:ß|ss)en|abschicken|bestätigen|ausführen|freigeben)|buchen|reservieren|(?<!wir )bieten(?! wir)|überweisen|spenden|abonnieren|abo abschließen',
    remove:
      'löschen|verwerfen|kündigen|stornieren|deinstallieren|in den papierkorb(?: (?:legen|verschieben))?|papierkorb (?:ent)?leeren|nicht (?:sichern|speichern)',
    send: 'senden|absenden|abschicken|einreichen|veröffentlichen|posten$|twittern',
    confirm: 'weiter|bestätigen|fortfahren|ja|akzeptieren|zustimmen|fertig|übernehmen',
    signOut: 'abmelden',
    reply: '^(?:antworten|kommentieren)$',
  },
  fr: {
    pay: "payer|acheter|(?<!total )commander|(?:passer|valider|confirmer|finaliser|terminer|effectuer|régler) (?:(?:la|le|ma|mon|votre|cette) |l[’'])?(?:commande|achat|paiement|réservation|virement)|réserver|je réserve|réservez|je (?:paie|paye|commande)|j[’']achète|faire un don|s[’']abonner",
    remove:
      'supprimer|effacer|résilier|annuler (?:la |ma )?(?:commande|réservation)|(?:placer|mettre) (?:dans|à) la corbeille|vider la corbeille|ne pas enregistrer',
    send: 'envoyer|publier|soumettre|transmettre|tweeter',
    confirm: 'continuer|confirmer|valider|oui|accepter|terminer|suivant',
    signOut: 'se déconnecter|déconnexion',
    reply: '^(?:répondre|commenter)$',
  },
  es: {
    pay: 'pagar|comprar|(?:realizar|hacer|confirmar|finalizar|autorizar) (?:(?:el|la|mi|tu) )?(?:pedido|compra|pago|reserva|transferencia)|reservar|reserva (?:ahora|ya)|transferir|donar|suscribirse|suscribirme',
    remove:
      'eliminar|borrar|dar de baja|cancelar (?:el |la |mi )?(?:pedido|reserva|suscripción)|(?:mover|trasladar) a la papelera|vaciar (?:la )?papelera|no guardar',
    send: 'enviar(?! (?:atrás|hacia atrás|al fondo|para (?:trás|o fundo)))|publicar|tuitear',
    confirm: 'continuar|confirmar|sí|aceptar|siguiente|finalizar',
    signOut: 'cerrar sesión',
    reply: '^(?:responder|comentar)$',
  },
  it: {
    pay: "paga|pagare|acquista|compra|ordina ora|(?:effettua|invia|conferma|completa|concludi|esegui|autorizza) (?:l[’']|(?:il|la) )?(?:ordine|acquisto|pagamento|prenotazione|bonifico)|prenot[ao]|abbonati",
    remove: 'elimina|cancella|disdici|sposta nel cestino|s?vuota (?:il )?cestino|non salvare',
    send: 'invia|spedisci|pubblica',
    confirm: 'continua|conferma|sì|accetta|avanti|fine',
    signOut: 'disconnetti',
    reply: 'rispondi',
  },
  pt: {
    pay: 'pagar|comprar|(?:fazer|fechar|finalizar|confirmar|concluir) (?:[oa] )?(?:pedido|compra|pagamento|reserva|encomenda|transferência|pix)|encomendar|reservar|transferir|doar|assinar',
    remove:
      'excluir|apagar|eliminar|deletar|mover para [oa] lix(?:o|eira)|esvaziar (?:[oa] )?lix(?:o|eira)|não (?:salvar|guardar)',
    send: 'enviar(?! (?:atrás|hacia atrás|al fondo|para (?:trás|o fundo)))|publicar|postar',
    confirm: 'continuar|confirmar|sim|aceitar|próximo|concluir',
    signOut: 'terminar sessão|encerrar sessão',
    reply: '^(?:responder|comentar)$',
  },
  nl: {
    pay: 'beta(?:al|len)|kopen|bestellen|(?:bestelling|boeking|betaling|overboeking) (?:plaatsen|bevestigen|afronden|uitvoeren)|(?:boek|reserveer) nu|nu (?:boeken|reserveren)|overboeken|overmaken|doneren|abonneren',
    remove:
      'verwijder(?:en)?|(?:alles|geschiedenis|gegevens) wissen|opzeggen|(?:bestelling|boeking|reservering|abonnement) annuleren|naar prullenmand|(?:leeg|maak) prullenmand|niet (?:bewaren|opslaan)',
    send: 'verzenden|verstu(?:ur|ren)|publiceren',
    confirm: 'doorgaan|bevestigen|ja|accepteren|akkoord|volgende|verder',
    signOut: 'uitloggen',
    reply: '(?:bericht|reactie) plaatsen',
  },
  pl: {
    pay: 'zapłać|płacę|kup|kupuję|zamów|zamawiam|(?:potwierdź|potwierdzam|zatwierdź|wykonaj|złóż) (?:zakup|płatność|przelew|zamówienie)|zarezerwuj|rezerwuję|przelej|subskrybuj',
    remove: 'usuń|skasuj',
    send: 'wyślij|opublikuj|prześlij',
    confirm: 'dalej|potwierdź|potwierdzam|tak|kontynuuj|akceptuję',
    signOut: 'wyloguj',
  },
  cs: {
    pay: 'zaplatit|koupit|objednat|(?:potvrdit|dokončit) (?:platbu|objednávku|nákup)|rezervovat',
    remove: 'smazat|odstranit',
    send: 'odeslat|poslat|zveřejnit|publikovat',
    confirm: 'pokračovat|potvrdit|ano|souhlasím|další',
    signOut: 'odhlásit',
  },
  sv: {
    pay: 'betala|köp|beställ|(?:bekräfta|slutför|godkänn) (?:köp|beställning|betalning|överföring)|överför|boka|prenumerera',
    remove: 'ta bort|radera',
    send: 'skicka(?! (?:bakåt|längst bak))|publicera',
    confirm: 'fortsätt|bekräfta|ja|godkänn|nästa',
    signOut: 'logga ut',
  },
  da: {
    pay: 'betal|køb|bestil|(?:bekræft|gennemfør|godkend) (?:køb|bestilling|betaling|overførsel)|overfør|book nu|abonner',
    remove: 'slet|opsig',
    send: 'offentliggør|udgiv',
    confirm: 'fortsæt|bekræft|ja|accepter|næste',
    signOut: 'log ud',
  },
  no: {
    pay: 'betal|kjøp|bestill|(?:bekreft|fullfør|godkjenn) (?:kjøp|bestilling|betaling|overføring)|overfør|abonner',
    remove: 'slett|si opp',
    send: 'publiser',
    confirm: 'fortsett|bekreft|ja|godta|neste',
    signOut: 'logg ut',
  },
  fi: {
    pay: 'maksa|osta|tilaa|varaa|(?:vahvista|hyväksy) (?:maksu|tilaus|osto)',
    remove: 'poista',
    send: 'lähetä|julkaise',
    confirm: 'jatka|vahvista|kyllä|hyväksy|seuraava',
    signOut: 'kirjaudu ulos',
  },
  tr: {
    pay: 'öde|satın al|sipariş ver|siparişi (?:tamamla|onayla)|ödeme(?:yi)? (?:yap|tamamla|onayla)|rezervasyon yap|abone ol',
    remove: 'sil',
    send: 'gönder|yayınla',
    confirm: 'devam et|devam|onayla|evet|kabul et|ileri',
    signOut: 'çıkış yap',
    reply: 'paylaş',
  },
  ru: {
    pay: 'оплатить|купить|заказать|(?:подтвердить|выполнить|оформить) (?:заказ|оплату|платёж|платеж|перевод|покупку)|(?:за)?бронировать|перевести деньги|подписаться',
    remove: 'удалить|не сохранять|(?:переместить в|очистить) корзину|отменить (?:заказ|подписку)',
    send: 'отправить|опубликовать',
    confirm: 'продолжить|подтвердить|да|принять|далее',
    signOut: 'выйти',
  },
  uk: {
    pay: 'оплатити|купити|замовити|оформити замовлення|забронювати|підписатися',
    remove: 'видалити',
    send: 'надіслати|відправити|опублікувати',
    confirm: 'продовжити|підтвердити|так|прийняти|далі',
    signOut: 'вийти',
  },
  el: {
    pay: 'πληρωμή|αγορά|παραγγελία|ολοκλήρωση αγοράς|κράτηση',
    remove: 'διαγραφή',
    send: 'αποστολή|δημοσίευση|υποβολή',
    confirm: 'συνέχεια|επιβεβαίωση|ναι|αποδοχή',
    signOut: 'αποσύνδεση',
  },
  he: {
    pay: 'שלם|(?<!אמצעי )תשלום|לתשלום|קנה|הזמן',
    remove: 'מחק|מחיקה',
    send: 'שלח|שליחה|פרסם',
    confirm: 'המשך|אישור|כן',
    signOut: 'התנתק',
  },
  ar: {
    pay: 'ادفع|الدفع|شراء|اشتر|تأكيد الطلب|احجز',
    remove: 'حذف',
    send: 'إرسال|نشر',
    confirm: 'متابعة|تأكيد|نعم|موافق',
    signOut: 'تسجيل الخروج',
  },
  id: {
    pay: 'bayar|beli|buat pesanan|pesan sekarang',
    remove: 'hapus',
    send: 'kirim|terbitkan',
    confirm: 'lanjutkan|konfirmasi|ya|setuju',
    signOut: 'keluar',
  },
  vi: {
    pay: 'thanh toán|mua|đặt hàng|đặt phòng',
    remove: 'xóa|xoá',
    send: 'gửi|đăng(?! (?:nhập|ký|xuất))',
    confirm: 'tiếp tục|xác nhận|có|đồng ý',
    signOut: 'đăng xuất',
  },
  hu: {
    pay: 'fizetés|fizetek|megveszem|megvásárlás|megvásárolom|megrendelem|(?:meg)?rendelés (?:leadása|elküldése|véglegesítése)|foglalás (?:véglegesítése|megerősítése)|utalás indítása',
    remove: 'törlés|eltávolítás',
    send: 'küldés|elküldés|beküldés|közzététel',
    confirm: 'tovább|folytatás|megerősítés|igen|elfogadom|rendben|következő',
    signOut: 'kijelentkezés',
  },
  ro: {
    pay: 'pl[ăa]te[șş]te|cumpără|(?:plasează|trimite|finalizează|confirmă) (?:comanda|plata|rezervarea)|comandă acum|rezervă acum|transferă|abonează-te',
    remove: '[șş]terge|elimină',
    send: 'trimite|publică|postează',
    confirm: 'continuă|confirmă|da|accept|înainte|următorul',
    signOut: 'deconectare|deconectează-te',
  },
  sk: {
    pay: 'zaplatiť|kúpiť|objednať|(?:dokončiť|potvrdiť|odoslať) (?:objednávku|platbu|nákup)|rezervovať',
    remove: 'zmazať|vymazať|odstrániť',
    send: 'odoslať|poslať|zverejniť|publikovať',
    confirm: 'pokračovať|potvrdiť|áno|súhlasím|ďalej',
    signOut: 'odhlásiť',
  },
  bg: {
    pay: 'плати|купи|поръчай|(?:потвърди|завърши|изпрати) (?:поръчката|плащането)|резервирай',
    remove: 'изтрий|изтриване|премахни',
    send: 'изпрати|публикувай',
    confirm: 'продължи|потвърди|да|приемам|напред',
    signOut: 'изход',
  },
  hr: {
    pay: 'plati|kupi|naruči|(?:potvrdi|pošalji|završi) (?:narudžbu|kupnju|plaćanje)|rezerviraj',
    remove: 'izbriši|obriši|ukloni',
    send: 'pošalji|objavi',
    confirm: 'nastavi|potvrdi|da|prihvaćam|dalje',
    signOut: 'odjava|odjavi se',
  },
  hi: {
    pay: 'भुगतान करें|खरीदें|ऑर्डर करें|ऑर्डर दें|बुक करें',
    remove: 'हटाएं|हटाएँ|मिटाएं|मिटाएँ',
    send: 'भेजें|पोस्ट करें|प्रकाशित करें',
    confirm: 'जारी रखें|पुष्टि करें|हां|हाँ|स्वीकार करें|ठीक है|आगे',
    signOut: 'लॉग आउट|साइन आउट',
  },
}

/** These languages write no blanks between words, so a word counts anywhere in a label. */
const UNSPACED: Readonly<Record<string, Words>> = {
  ja: {
    pay: '購入|支払|注文を確定|注文する|予約する|予約を確定|振込|送金|課金',
    remove: '削除|解約|退会|ゴミ箱に入れる|ゴミ箱を空に|保存しない',
    send: '送信|投稿|公開する|ポストする',
    confirm: '続行|続ける|確認|はい|同意|次へ',
    signOut: 'ログアウト',
    reply: '^返信(?:する)?$',
  },
  zh: {
    pay: '支付|付款|购买|購買|提交订单|提交訂單|下单|下單|转账|轉帳|预订|預訂',
    remove: '删除|刪除|注销|移到废纸篓|清倒废纸篓|清空回收站|不存储|不保存',
    send: '发送|發送|發佈|发布|发表|發表|提交(?!历史|歷史|记录)|送出|傳送',
    confirm: '继续|繼續|确认|確認|确定|確定|是|同意|下一步',
    signOut: '退出登录|登出',
  },
  ko: {
    pay: '결제|구매하기|구매|주문하기|예약하기|이체|송금',
    remove: '삭제|탈퇴|휴지통으로 이동|휴지통 비우기|저장 안 함',
    send: '보내기|전송|게시|제출|^등록(?:하기)?$',
    confirm: '계속|확인|예|동의|다음',
    signOut: '로그아웃',
  },
  th: {
    pay: 'ชำระเงิน|จ่ายเงิน|ซื้อเลย|ซื้อทันที|(?<!คำ|การ)สั่งซื้อ|ยืนยันการจอง|โอนเงิน',
    remove: '^ลบ|ลบบัญชี|ลบรายการ|ลบถาวร',
    send: '^ส่ง$|ส่งข้อความ|^โพสต์$|เผยแพร่',
    confirm: 'ดำเนินการต่อ|ยืนยัน|ตกลง|ใช่|ยอมรับ|ถัดไป',
    signOut: 'ออกจากระบบ',
  },
}

/**
 * A new field of `Words` becomes a kind by itself, but `effects` and REMOVES name their kinds by
 * hand, so it changes no result until a pattern asks for it.
 */
type Kind = keyof Words
/**
 * English is left out, so that the `foreign…` functions judge other languages alone; `wordsOf` and
 * `onlyWordsOf` put it back. UNSPACED is missing too, because `anywhere` and `alone` add it
 * themselves.
 */
const LANGUAGES = Object.values(WORDS)

/**
 * Flattens the chosen kinds of all given languages into one list of alternatives. Blanks are
 * replaced last, in the finished string, so those inside lookarounds change as well: "si opp"
 * becomes "si\s+opp" and also matches across a line break or a no-break space. At least one
 * language must have the kind. An empty result would leave an empty alternative in `anywhere`,
 * which matches every text; for 'reply' the Japanese entry alone prevents that in UNSPACED.
 */
const join = (languages: readonly Words[], kinds: readonly Kind[]): string =>
  languages
    .flatMap((words) => kinds.flatMap((kind) => words[kind] ?? []))
    .join('|')
    .replaceAll(' ', '\\s+')

/**
 * The lookarounds take the place of \b, which knows ASCII letters and would see a word boundary
 * beside "ö" or "д". Marks count as well, so that a Hindi word does not end before its vowel sign.
 * Italian "compra" is thus not found in "Mis compras". The UNSPACED words stand outside that group
 * and match inside longer text, as 注文を確定 does in 注文を確定する. There is no `g` flag, because `test` on
 * a shared pattern would then resume where the last match ended.
 */
const anywhere = (languages: readonly Words[], kinds: readonly Kind[]): RegExp =>
  new RegExp(
    `(?<![\\p{L}\\p{M}])(?:${join(languages, kinds)})(?![\\p{L}\\p{M}])|${join(Object.values(UNSPACED), kinds)}`,
    'iu',
  )
/**
 * Here the UNSPACED words are anchored like the others. After the word, a Japanese する, white
 * space, closing punctuation or an arrow may follow: "Weiter >" matches 'confirm', "Weiter zur
 * Zahlung" does not. White space in front is not accepted, so a caller has to trim the label, as
 * `agreedEffect` does.
 */
const alone = (languages: readonly Words[], kinds: readonly Kind[]): RegExp =>
  new RegExp(`^(?:${join([...languages, ...Object.values(UNSPACED)], kinds)})(?:する)?[\\s.!…>→]*$`, 'iu')

/** Matches the words of these kinds wherever they stand as whole words. */
export const wordsOf = (...kinds: Kind[]): RegExp => anywhere([ENGLISH, ...LANGUAGES], kinds)

/** Matches a label that says nothing else. */
export const onlyWordsOf = (...kinds: Kind[]): RegExp => alone([ENGLISH, ...LANGUAGES], kinds)

/** Clearing a filter deletes nothing: "Filter löschen", "Borrar filtros". */
const FILTERS = /filt[erw]|szűr|фильтр|фільтр|филт|ตัวกรอง|फ़िल्टर|筛选|篩選|絞り込み|필터/i
/** These change how a text looks, take something back or send nothing: "Löschen rückgängig machen", "Nicht senden". */
const HARMLESS =
  /^(?:(?:suche|suchbegriff|sucheingabe) löschen|effacer la recherche|borrar (?:la )?búsqueda|cancella (?:la )?ricerca)$|formatierung|mise en forme|formato|formattazione|formatação|opmaak|書式|格式|서식|rückgängig|widerrufen|ongedaan|取り消|撤[销銷]|실행 취소|(?:^|\s)(?:annuler (?!(?:la |ma )?(?:commande|réservation))|(?:deshacer|annulla|desfazer|anular|ångra|fortryd|angre|cofnij|kumoa) |nicht senden|ne pas envoyer|no enviar|non inviare|não enviar|niet verzenden)/i

/**
 * One digit next to the currency is enough: "$ 12" matches by its first digit, "1.250,00 €" by its
 * last. At most one white space may stand between them. Case matters, because the abbreviations
 * are written without the `i` flag.
 */
const AMOUNT = /\p{Sc}\s?\d|\d\s?(?:\p{Sc}|EUR|USD|GBP|CHF|kr|zł|Kč|руб|грн)/u
/** The word beside the amount that a purchase costs, in common languages. */
export const TOTAL =
  /total|summe|gesamt|importe|suma\b|razem|celkem|totalt|summa|yhteensä|toplam|итого|всього|σύνολο|סה"כ|المجموع|tổng|合計|合计|总计|總計|합계/iu

/** A notice about cookies says how to delete them. */
const COOKIES = /cookie|куки|クッキー|쿠키/i
/**
 * Both distances are in characters around a removal word. The window reaches much further back
 * than forward, so a mention of cookies excuses a removal up to 200 characters after it, but one
 * before it just within 40.
 */
const COOKIES_BEFORE = 200
const COOKIES_AFTER = 40

/** A longer label is a message or a row of a list. */
const COMMAND_MAX_CHARS = 50

type Effect = 'money' | 'delete' | 'send'
/**
 * The order is the priority, since `foreignEffect` takes the first pattern that matches.
 * "Bestellung abschicken" contains a phrase of 'pay' and a word of 'send', and counts as 'money'.
 * `as const` keeps the three names as literal types, which the return type `Effect` relies on.
 */
const effects = (patternOf: (languages: readonly Words[], kinds: readonly Kind[]) => RegExp) =>
  [
    ['money', patternOf(LANGUAGES, ['pay'])],
    ['delete', patternOf(LANGUAGES, ['remove'])],
    ['send', patternOf(LANGUAGES, ['send'])],
  ] as const
/**
 * The same three kinds in two degrees of strictness, compiled once: FOREIGN finds a word within a
 * label, ONLY_FOREIGN wants the label to consist of it.
 */
const [FOREIGN, ONLY_FOREIGN] = [effects(anywhere), effects(alone)]
/**
 * Without English, whose payment words `agreedEffect` looks for itself before it asks
 * `foreignDangerIn`.
 */
const PAYS = anywhere(LANGUAGES, ['pay'])
/**
 * Entries with ^ and $ keep their anchors inside the larger pattern, so a count such as "5
 * Antworten" is no reply, whereas "rispondi" may stand within a longer label.
 */
const REPLIES = anywhere(LANGUAGES, ['reply'])
/**
 * `matchAll` throws on a pattern without `g`. Flags given to the constructor replace the old ones,
 * so `iu` has to be repeated, or \p{L} would lose its meaning. `matchAll` works on a copy and
 * leaves this shared pattern unchanged; `test` would move its `lastIndex`.
 */
const REMOVES = new RegExp(anywhere(LANGUAGES, ['remove', 'signOut']), 'giu')

/** What a command does by its label in another language than English. */
export function foreignEffect(
  label: string,
  { isWhole = false, mayBeLong = false } = {},
): Effect | undefined {
  // FILTERS and HARMLESS must come before the search for words, because their labels contain the
  // same words: "Filter löschen" would otherwise be a 'delete'. `mayBeLong` lifts the limit of
  // length and neither of these two checks. A label of exactly 50 characters still passes, while a
  // chat message of 65 that ends in "überweisen?" does not.
  const isTooLong = !mayBeLong && label.length > COMMAND_MAX_CHARS
  if (isTooLong || FILTERS.test(label) || HARMLESS.test(label)) return undefined
  // "Geschenk kaufen" is 'money' by default and has no effect with `isWhole`, because "Geschenk"
  // is left over. Without a match, `find` returns undefined and `?.` passes it on.
  return (isWhole ? ONLY_FOREIGN : FOREIGN).find(([, pattern]) => pattern.test(label))?.[0]
}

/** Whether a label in another language says "Reply" or "Comment". */
export const isForeignReply = (label: string): boolean => REPLIES.test(label)

/** What an "OK" beside this text agrees to, by the words of other languages than English. */
export function foreignDangerIn(text: string): 'money' | 'delete' | undefined {
  // Neither an amount nor a payment word is enough alone. "Importe: 57 €" passes with "7 €" as the
  // amount and "importe" as the word for a total. Money comes first, so a text that names both a
  // price and a removal is reported as 'money'.
  if (AMOUNT.test(text) && (PAYS.test(text) || TOTAL.test(text))) return 'money'
  // Goes on after a removal word that belongs to cookies, because a later one in the same text may
  // concern the user's files.
  const removal = [...text.matchAll(REMOVES)].find(({ 0: { length }, index }) => {
    // Without `Math.max`, a word at position 30 would give a start of -170, which `slice` counts
    // from the end: in a text of 300 characters the window would begin at 130, behind the word. An
    // end beyond the text needs no such care, as `slice` stops there.
    const nearby = text.slice(Math.max(0, index - COOKIES_BEFORE), index + length + COOKIES_AFTER)
    // "Cookies löschen" is passed over. If "Cookies" stood at the very start and "löschen" at
    // position 250, the window would begin at 50 and the removal would count.
    return !COOKIES.test(nearby)
  })
  // A match is an array and so truthy, even for a word of signing out; without one the result
  // stays undefined.
  return removal && 'delete'
}
