/** The build for browsers holds what mammoth would load from other packages. */
declare module 'mammoth/mammoth.browser.min.js' {
  import mammoth from 'mammoth'
  export default mammoth
}

declare module 'heic-decode' {
  export default function decode(photo: {
    buffer: Uint8Array
  }): Promise<{ data: Uint8ClampedArray; width: number; height: number }>
}
