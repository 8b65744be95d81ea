/*
 * Translates between the English names of system apps and their names in other languages. One
 * table holds the names without saying which language each belongs to, so localizedAppNames
 * filters them with a pattern for the user's language. The way back, from a said name to an
 * installed app, accepts a name from any of the languages.
 */
import { normKey } from '../words.ts'

/** The system apps' names in other languages, by their English names in lower case. */
// biome-ignore format: one app a line
const LOCALIZED_APP_NAMES = new Map(Object.entries({
  'activity monitor': 'Aktivitätsanzeige|Moniteur d’activité|Monitor de Actividad|Monitoraggio Attività|Monitor de Atividade|アクティビティモニタ',
  books: 'Bücher|Livres|Libros|Libri|Livros|ブック',
  calculator: 'Rechner|Calculette|Calculadora|Calcolatrice|計算機',
  calendar: 'Kalender|Calendrier|Calendario|Calendário|カレンダー',
  clock: 'Uhr|Horloge|Reloj|Orologio|Relógio|時計',
  contacts: 'Kontakte|Contactos|Contatti|Contatos|連絡先',
  'disk utility': 'Festplattendienstprogramm|Utilitaire de disque|Utilidad de Discos|Utility Disco|Utilitário de Disco|ディスクユーティリティ',
  mail: 'Correo|メール',
  maps: 'Karten|Plans|Mapas|Mappe|マップ',
  messages: 'Nachrichten|Mensajes|Messaggi|Mensagens|メッセージ',
  music: 'Musik|Musique|Música|Musica|ミュージック',
  notes: 'Notizen|Notas|Note|メモ',
  photos: 'Fotos|Foto|写真',
  preview: 'Vorschau|Aperçu|Vista Previa|Anteprima|Pré-Visualização|プレビュー',
  reminders: 'Erinnerungen|Rappels|Recordatorios|Promemoria|Lembretes|リマインダー',
  shortcuts: 'Kurzbefehle|Raccourcis|Atajos|Comandi Rapidi|Atalhos|ショートカット',
  'system settings': 'Systemeinstellungen|Einstellungen|Réglages Système|Réglages|Ajustes del Sistema|Configuración del Sistema|Ajustes|Impostazioni di Sistema|Impostazioni|Ajustes do Sistema|システム設定',
  weather: 'Wetter|Météo|Tiempo|Meteo|Tempo|天気',
}))

/**
 * Each pattern matches anywhere in a name, by typical letters or by a listed word. For "notes",
 * the German pattern keeps "Notizen" and passes over "Notas", "Note" and "メモ". A new name in the
 * table needs a match here too, or localizedAppNames will not return it. Some names fit several
 * languages and are listed in each.
 */
const LANGUAGE_MARKERS: Record<string, RegExp> = {
  de: /[äöüß]|einstellungen|kalender|notizen|erinnerungen|musik|kontakte|karten|nachrichten|rechner|vorschau|uhr|wetter|festplatten|kurzbefehle|fotos/i,
  fr: /[éèàçù]|calendrier|rappels|musique|plans|calculette|horloge|livres|moniteur|utilitaire|raccourcis|photos|notes|messages/i,
  es: /[ñáíóú]|ajustes|calendario|notas|recordatorios|contactos|mapas|mensajes|calculadora|vista previa|reloj|tiempo|libros|monitor|utilidad|atajos|fotos|correo/i,
  it: /impostazioni|calendario|note|promemoria|musica|contatti|mappe|messaggi|calcolatrice|anteprima|orologio|meteo|libri|monitoraggio|utility|comandi|foto/i,
  pt: /[ãõçáéíóú]|ajustes|notas|lembretes|contatos|mapas|mensagens|calculadora|tempo|livros|monitor|atalhos|fotos/i,
  ja: /[\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Han}]/u,
}

/**
 * Gives an empty list for an app that is not in the table.
 */
const namesOf = (app: string) => LOCALIZED_APP_NAMES.get(app.toLowerCase())?.split('|') ?? []

export function localizedAppNames(apps: readonly string[], locale: string): string[] {
  // Only the language part counts, so "de-AT" and "de-DE" both use "de". A language without a
  // pattern, such as English, yields no names at all.
  const marker = LANGUAGE_MARKERS[locale.slice(0, 2).toLowerCase()]
  return [...new Set(apps.flatMap(namesOf).filter((name) => marker?.test(name)))]
}

/** Returns the one of the user's apps that has the said name in another language, or an empty text. */
export function englishAppForLocalized(said: string, apps: readonly string[]): string {
  // Both sides go through normKey, so they are compared in the same form. With "Notes" installed,
  // "Notizen" returns "Notes", spelled as in the given list. The first matching app wins.
  const key = normKey(said)
  return apps.find((app) => namesOf(app).some((name) => normKey(name) === key)) ?? ''
}
