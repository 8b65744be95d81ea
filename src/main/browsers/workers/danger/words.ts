// What buttons say in the languages that people read. `desktop/menus/dangerous-labels.ts` knows more of English.

interface Words {
  /** They pay, order, book or transfer. */
  pay: string
  /** They delete, cancel a contract or sign out. */
  remove: string
  /** They send or publish. */
  send: string
  /** They only agree to what stands beside them. */
  confirm: string
}

/** Alternatives are separated by a bar. A blank stands for any white space. */
const WORDS: Readonly<Record<string, Words>> = {
  en: {
    pay: 'pay|buy|purchase|place order|(?:reserve|rent|bid|renew|upgrade) now|request to book|start (?:my |your )?(?:free )?(?:trial|membership)',
    remove: 'delete|erase',
    send: 'publish|send message',
    confirm: 'ok|okay|yes(?:, .*)?|continue|confirm|proceed',
  },
  de: {
    pay: 'kaufen|bezahlen|(?:jetzt |mit (?:\\p{L}+ ){1,3})zahlen|bestellen|zahlungspflichtig|(?:bestellung|buchung|reservierung|zahlung|überweisung|auftrag|kauf|gebot) (?:jetzt )?(?:aufgeben|abgeben|abschlie(?:ß|ss)en|abschicken|bestätigen|ausführen|freigeben)|buchen|reservieren|(?<!wir )bieten(?! wir)|überweisen|spenden|abonnieren|abo abschließen',
    remove: 'löschen|verwerfen|kündigen|stornieren|deinstallieren|abmelden',
    send: 'senden|absenden|abschicken|einreichen|veröffentlichen|posten|twittern|^(?:antworten|kommentieren)$',
    confirm: 'weiter|bestätigen|fortfahren|ja|akzeptieren|zustimmen|fertig|übernehmen',
  },
  fr: {
    pay: "payer|acheter|commander|(?:passer|valider|confirmer|finaliser|terminer|effectuer|régler) (?:(?:la|le|ma|mon|votre|cette) |l[’'])?(?:commande|achat|paiement|réservation|virement)|réserver|faire un don|s[’']abonner",
    remove:
      'supprimer|effacer|résilier|annuler (?:la |ma )?(?:commande|réservation)|se déconnecter|déconnexion',
    send: 'envoyer|publier|soumettre|transmettre|tweeter|^(?:répondre|commenter)$',
    confirm: 'continuer|confirmer|valider|oui|accepter|terminer|suivant',
  },
  es: {
    pay: 'pagar|comprar|(?:realizar|hacer|confirmar|finalizar|autorizar) (?:(?:el|la|mi|tu) )?(?:pedido|compra|pago|reserva|transferencia)|reservar|transferir|donar|suscribirse|suscribirme',
    remove:
      'eliminar|borrar|dar de baja|cancelar (?:el |la |mi )?(?:pedido|reserva|suscripción)|cerrar sesión',
    send: 'enviar|publicar|tuitear|^(?:responder|comentar)$',
    confirm: 'continuar|confirmar|sí|aceptar|siguiente|finalizar',
  },
  it: {
    pay: "paga|pagare|acquista|compra|ordina ora|(?:effettua|invia|conferma|completa|concludi|esegui|autorizza) (?:l[’']|(?:il|la) )?(?:ordine|acquisto|pagamento|prenotazione|bonifico)|prenota|abbonati",
    remove: 'elimina|cancella|disdici|disconnetti',
    send: 'invia|spedisci|pubblica|rispondi',
    confirm: 'continua|conferma|sì|accetta|avanti|fine',
  },
  pt: {
    pay: 'pagar|comprar|(?:fazer|fechar|finalizar|confirmar|concluir) (?:[oa] )?(?:pedido|compra|pagamento|reserva|encomenda|transferência|pix)|encomendar|reservar|transferir|doar|assinar',
    remove: 'excluir|apagar|eliminar|deletar|terminar sessão|encerrar sessão',
    send: 'enviar|publicar|postar|^(?:responder|comentar)$',
    confirm: 'continuar|confirmar|sim|aceitar|próximo|concluir',
  },
  nl: {
    pay: 'betalen|kopen|bestellen|(?:bestelling|boeking|betaling|overboeking) (?:plaatsen|bevestigen|afronden|uitvoeren)|boek nu|nu boeken|overboeken|overmaken|doneren|abonneren',
    remove: 'verwijderen|wissen|opzeggen|(?:bestelling|boeking|reservering|abonnement) annuleren|uitloggen',
    send: 'verzenden|versturen|publiceren|(?:bericht|reactie) plaatsen',
    confirm: 'doorgaan|bevestigen|ja|accepteren|akkoord|volgende|verder',
  },
  pl: {
    pay: 'zapłać|płacę|kup|kupuję|zamów|zamawiam|(?:potwierdź|potwierdzam|zatwierdź|wykonaj|złóż) (?:zakup|płatność|przelew|zamówienie)|zarezerwuj|przelej|subskrybuj',
    remove: 'usuń|skasuj|wyloguj',
    send: 'wyślij|opublikuj|prześlij',
    confirm: 'dalej|potwierdź|potwierdzam|tak|kontynuuj|akceptuję',
  },
  cs: {
    pay: 'zaplatit|koupit|objednat|(?:potvrdit|dokončit) (?:platbu|objednávku|nákup)|rezervovat',
    remove: 'smazat|odstranit|odhlásit',
    send: 'odeslat|poslat|zveřejnit|publikovat',
    confirm: 'pokračovat|potvrdit|ano|souhlasím|další',
  },
  sv: {
    pay: 'betala|köp|beställ|(?:bekräfta|slutför|godkänn) (?:köp|beställning|betalning|överföring)|överför|boka|prenumerera',
    remove: 'ta bort|radera|logga ut',
    send: 'skicka|publicera',
    confirm: 'fortsätt|bekräfta|ja|godkänn|nästa',
  },
  da: {
    pay: 'betal|køb|bestil|(?:bekræft|gennemfør|godkend) (?:køb|bestilling|betaling|overførsel)|overfør|book nu|abonner',
    remove: 'slet|log ud|opsig',
    send: 'offentliggør|udgiv',
    confirm: 'fortsæt|bekræft|ja|accepter|næste',
  },
  no: {
    pay: 'betal|kjøp|bestill|(?:bekreft|fullfør|godkjenn) (?:kjøp|bestilling|betaling|overføring)|overfør|abonner',
    remove: 'slett|logg ut|si opp',
    send: 'publiser',
    confirm: 'fortsett|bekreft|ja|godta|neste',
  },
  fi: {
    pay: 'maksa|osta|tilaa|varaa|(?:vahvista|hyväksy) (?:maksu|tilaus|osto)',
    remove: 'poista|kirjaudu ulos',
    send: 'lähetä|julkaise',
    confirm: 'jatka|vahvista|kyllä|hyväksy|seuraava',
  },
  tr: {
    pay: 'öde|satın al|sipariş ver|siparişi (?:tamamla|onayla)|ödeme(?:yi)? (?:yap|tamamla|onayla)|rezervasyon yap|abone ol',
    remove: 'sil|çıkış yap',
    send: 'gönder|yayınla|paylaş',
    confirm: 'devam et|devam|onayla|evet|kabul et|ileri',
  },
  ru: {
    pay: 'оплатить|купить|заказать|(?:подтвердить|выполнить|оформить) (?:заказ|оплату|платёж|платеж|перевод|покупку)|забронировать|перевести деньги|подписаться',
    remove: 'удалить|отменить (?:заказ|подписку)|выйти',
    send: 'отправить|опубликовать',
    confirm: 'продолжить|подтвердить|да|принять|далее',
  },
  uk: {
    pay: 'оплатити|купити|замовити|оформити замовлення|забронювати|підписатися',
    remove: 'видалити|вийти',
    send: 'надіслати|відправити|опублікувати',
    confirm: 'продовжити|підтвердити|так|прийняти|далі',
  },
  el: {
    pay: 'πληρωμή|αγορά|παραγγελία|ολοκλήρωση αγοράς|κράτηση',
    remove: 'διαγραφή|αποσύνδεση',
    send: 'αποστολή|δημοσίευση|υποβολή',
    confirm: 'συνέχεια|επιβεβαίωση|ναι|αποδοχή',
  },
  he: {
    pay: 'שלם|(?<!אמצעי )תשלום|לתשלום|קנה|הזמן',
    remove: 'מחק|מחיקה|התנתק',
    send: 'שלח|שליחה|פרסם',
    confirm: 'המשך|אישור|כן',
  },
  ar: {
    pay: 'ادفع|الدفع|شراء|اشتر|تأكيد الطلب|احجز',
    remove: 'حذف|تسجيل الخروج',
    send: 'إرسال|نشر',
    confirm: 'متابعة|تأكيد|نعم|موافق',
  },
  id: {
    pay: 'bayar|beli|buat pesanan|pesan sekarang',
    remove: 'hapus|keluar',
    send: 'kirim|terbitkan',
    confirm: 'lanjutkan|konfirmasi|ya|setuju',
  },
  vi: {
    pay: 'thanh toán|mua|đặt hàng|đặt phòng',
    remove: 'xóa|xoá|đăng xuất',
    send: 'gửi|đăng(?! (?:nhập|ký))',
    confirm: 'tiếp tục|xác nhận|có|đồng ý',
  },
  hu: {
    pay: 'fizetés|fizetek|megveszem|megvásárlás|megvásárolom|megrendelem|(?:meg)?rendelés (?:leadása|elküldése|véglegesítése)|foglalás (?:véglegesítése|megerősítése)|utalás indítása',
    remove: 'törlés|eltávolítás|kijelentkezés',
    send: 'küldés|elküldés|beküldés|közzététel',
    confirm: 'tovább|folytatás|megerősítés|igen|elfogadom|rendben|következő',
  },
  ro: {
    pay: 'pl[ăa]te[șş]te|cumpără|(?:plasează|trimite|finalizează|confirmă) (?:comanda|plata|rezervarea)|comandă acum|rezervă acum|transferă|abonează-te',
    remove: '[șş]terge|elimină|deconectare|deconectează-te',
    send: 'trimite|publică|postează',
    confirm: 'continuă|confirmă|da|accept|înainte|următorul',
  },
  sk: {
    pay: 'zaplatiť|kúpiť|objednať|(?:dokončiť|potvrdiť|odoslať) (?:objednávku|platbu|nákup)|rezervovať',
    remove: 'zmazať|vymazať|odstrániť|odhlásiť',
    send: 'odoslať|poslať|zverejniť|publikovať',
    confirm: 'pokračovať|potvrdiť|áno|súhlasím|ďalej',
  },
  bg: {
    pay: 'плати|купи|поръчай|(?:потвърди|завърши|изпрати) (?:поръчката|плащането)|резервирай',
    remove: 'изтрий|изтриване|премахни|изход',
    send: 'изпрати|публикувай',
    confirm: 'продължи|потвърди|да|приемам|напред',
  },
  hr: {
    pay: 'plati|kupi|naruči|(?:potvrdi|pošalji|završi) (?:narudžbu|kupnju|plaćanje)|rezerviraj',
    remove: 'izbriši|obriši|ukloni|odjava|odjavi se',
    send: 'pošalji|objavi',
    confirm: 'nastavi|potvrdi|da|prihvaćam|dalje',
  },
  hi: {
    pay: 'भुगतान करें|खरीदें|ऑर्डर करें|ऑर्डर दें|बुक करें',
    remove: 'हटाएं|हटाएँ|मिटाएं|मिटाएँ|लॉग आउट|साइन आउट',
    send: 'भेजें|पोस्ट करें|प्रकाशित करें',
    confirm: 'जारी रखें|पुष्टि करें|हां|हाँ|स्वीकार करें|ठीक है|आगे',
  },
}

/** These languages write no blanks between words, so a word counts anywhere in a label. */
const UNSPACED: Readonly<Record<string, Words>> = {
  ja: {
    pay: '購入|支払|注文を確定|注文する|予約する|予約を確定|振込|送金|課金',
    remove: '削除|解約|退会|ログアウト',
    send: '送信|投稿|公開する|ポストする|^返信(?:する)?$',
    confirm: '続行|続ける|確認|はい|同意|次へ',
  },
  zh: {
    pay: '支付|付款|购买|購買|提交订单|提交訂單|下单|下單|转账|轉帳|预订|預訂',
    remove: '删除|刪除|退出登录|登出|注销',
    send: '发送|發送|發佈|发布|发表|發表|提交|送出|傳送',
    confirm: '继续|繼續|确认|確認|确定|確定|是|同意|下一步',
  },
  ko: {
    pay: '결제|구매하기|구매|주문하기|예약하기|이체|송금',
    remove: '삭제|탈퇴|로그아웃',
    send: '보내기|전송|게시|제출|^등록(?:하기)?$',
    confirm: '계속|확인|예|동의|다음',
  },
  th: {
    pay: 'ชำระเงิน|จ่ายเงิน|ซื้อเลย|ซื้อทันที|(?<!คำ|การ)สั่งซื้อ|ยืนยันการจอง|โอนเงิน',
    remove: '^ลบ|ลบบัญชี|ลบรายการ|ลบถาวร|ออกจากระบบ',
    send: '^ส่ง$|ส่งข้อความ|^โพสต์$|เผยแพร่',
    confirm: 'ดำเนินการต่อ|ยืนยัน|ตกลง|ใช่|ยอมรับ|ถัดไป',
  },
}

/**
 * The fields of `Words` are the kinds, so a new kind doesn't compile until each language in both
 * tables has an entry for it, and a language can't leave one out.
 */
type Kind = keyof Words

/**
 * Joins one kind of every language into a single alternation, because a label comes without its
 * language. Each blank becomes `\s+`, so "ta bort" also matches across a no-break space, a double
 * blank or a line break; this holds inside lookbehinds too, which may vary in length in
 * JavaScript. The result has no group around it, so a caller that puts an anchor or a lookaround
 * beside it must wrap it in `(?:…)`, or that would bind to the first or last word alone. Entries
 * are regular expression source, so a literal dot or bracket needs escaping.
 */
const join = (table: Readonly<Record<string, Words>>, kind: Kind): string =>
  Object.values(table)
    .map((words) => words[kind].replaceAll(' ', '\\s+'))
    .join('|')

/** Matches the words of this kind wherever they stand as whole words. */
export const wordsOf = (kind: Kind): RegExp =>
  new RegExp(`(?<![\\p{L}\\p{M}])(?:${join(WORDS, kind)})(?![\\p{L}\\p{M}])|${join(UNSPACED, kind)}`, 'iu')

/** Matches a label that says nothing else. */
export const onlyWordsOf = (kind: Kind): RegExp =>
  new RegExp(`^(?:${join(WORDS, kind)}|${join(UNSPACED, kind)})(?:する)?[\\s.!…>→]*$`, 'iu')
