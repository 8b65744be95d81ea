/**
 * Types a raw import of an example settings file as its text.
 */
declare module '*.env.example?raw' {
  const text: string
  export default text
}
