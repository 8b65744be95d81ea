/** The bundled source of a file in `in-page/entries`, made by scripts/page-scripts.ts. */
declare module '*?page-script' {
  const source: string
  export default source
}
