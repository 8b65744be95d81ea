import type { ControlFacts } from '../../page-scripts/contract.ts'

// Between two commas, "chat" is one of the things that a field for recipients finds.
const MESSAGE =
  /messag|\bmsg\b|\bcommentaire|\bcomments?\b(?! \p{L}+-(?:je|nous|on|vous)\b)|\breply\b|(?<!, *)\bchat\b|\bchat\b(?! *,)|nachricht|kommentar|antwort|répon|mensaje|comentar|respuesta|respond|commento|rispond|mensagem|resposta|bericht|reactie|wiadomoś|komentarz|odpowiedź|zpráv|komentář|meddelande|besked|melding|viesti|kommentti|mesaj|yorum|сообщени|комментари|повідомлен|коментар|μήνυμα|σχόλιο|הודעה|תגובה|رسالة|تعليق|\bpesan\b|komentar|tin nhắn|bình luận|üzenet|hozzászólás|správ|poruk|ข้อความ|ความคิดเห็น|संदेश|टिप्पणी|メッセージ|コメント|返信|消息|訊息|评论|評論|留言|回复|回覆|메시지|댓글|답글/iu

const SEARCH =
  /search|\bfind\b|\bsuch|durchsuch|recherch|busca|buscar|\bcerca|pesquis|procur|zoek|szuka|hleda|hľada|\bsök|\bsøg|\bsøk|\bhae\b|\bara\b|поиск|искать|пошук|търс|αναζήτηση|חיפוש|بحث|\bcari\b|\btìm\b|keres|căuta|pretraž|ค้นหา|खोज|検索|搜索|搜尋|검색/iu

/** Whether a field of one line takes a message or a comment, which Enter sends in most chats. */
export const isMessageField = ({ label, role }: Pick<ControlFacts, 'label' | 'role'>): boolean =>
  !/search/i.test(role) && MESSAGE.test(label) && !SEARCH.test(label)
