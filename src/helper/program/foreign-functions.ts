import koffi, { type TypeObject } from 'koffi'

export type ParameterType = string | TypeObject | ReturnType<typeof koffi.out>

export type Declaration = readonly [result: string | TypeObject, ...parameters: ParameterType[]]

/** Declares functions of the system by the paths of their libraries. */
export function declareFunctions<Functions>(
  libraries: Readonly<Record<string, Readonly<Record<string, Declaration>>>>,
): Functions {
  const functions = {}
  for (const [library, declared] of Object.entries(libraries))
    for (const [name, [result, ...parameters]] of Object.entries(declared))
      Object.defineProperty(functions, name, {
        configurable: true,
        // Looked up at its first use: older versions of the system lack some.
        get() {
          const value = koffi.load(library).func(name, result, parameters)
          Object.defineProperty(functions, name, { value })
          return value
        },
      })
  return functions as Functions
}
