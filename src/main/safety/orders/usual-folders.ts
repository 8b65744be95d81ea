/** Matches any of the words, which a bar separates. */
const anyWord = (words: string) => new RegExp(`(?<![\\p{L}\\p{N}])(?:${words})(?![\\p{L}\\p{N}])`, 'iu')

/** The top-level folders of home, each with the words by which an ask names it. */
export const USUAL_FOLDERS: Readonly<Record<string, RegExp>> = {
  Desktop: anyWord('desktop|schreibtisch|bureau|escritorio|scrivania|área de trabalho|secretária'),
  Documents: anyWord('documents|docs folder|my docs|dokumente|documentos|documenti'),
  Downloads: anyWord('downloads?|téléchargements?|descargas|scaricati|transferências'),
  Pictures: anyWord('pictures|photos|bilder|fotos|images|imágenes|immagini|imagens'),
  Movies: anyWord('movies|filme|films|películas|filmati'),
  Videos: anyWord('videos|vidéos|vídeos|video'),
  Music: anyWord('music|musik|musique|música|musica'),
}

/** The folder that others on the network can read. */
const PUBLIC_FOLDER = /^(?:~|[a-z]:[\\/]users)[\\/]public(?:[\\/]|$)/i
const PUBLIC = anyWord('public|publique|öffentliche?[nrms]?|públic[ao]|pubblic[ao]')

/** Whether the path, from "~", is in the public folder. */
export const isPublic = (shown: string): boolean => PUBLIC_FOLDER.test(shown)

/** Whether the path, from "~", is in the public folder, which the text doesn't name. */
export const isUnnamedPublic = (shown: string, text: string): boolean => isPublic(shown) && !PUBLIC.test(text)
