/**
 * Compiles and links a pair of shaders, then hands back a small object whose functions all close
 * over the one linked program. The uniform setters act on whichever program is current, so `use()`
 * has to come before `set`, `setList` or `setTexture`. Uniform values stay in the program between
 * draws, which lets a caller set some of them just once.
 */
export interface GpuProgram {
  use(): void
  set(name: string, value: readonly number[]): void
  setList(name: string, values: Float32Array): void
  setTexture(name: string, unit: number, texture: WebGLTexture): void
}

function compile(gl: WebGL2RenderingContext, type: number, source: string): WebGLShader {
  const shader = gl.createShader(type)
  if (shader) {
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    // A null shader and an empty log both fall through to the error below, with 'context lost' as
    // its text.
    if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return shader
  }
  const stage = type === gl.VERTEX_SHADER ? 'vertex' : 'fragment'
  throw new Error(`${stage} shader: ${(shader && gl.getShaderInfoLog(shader)) || 'context lost'}`)
}

/** Builds a program, whose only input gets location 0. Throws when the graphics card refuses it. */
export function buildProgram(
  gl: WebGL2RenderingContext,
  vertex: string,
  fragment: string,
  input: string,
): GpuProgram {
  const program = gl.createProgram()
  for (const shader of [compile(gl, gl.VERTEX_SHADER, vertex), compile(gl, gl.FRAGMENT_SHADER, fragment)]) {
    gl.attachShader(program, shader)
    // The program keeps what it needs of it.
    gl.deleteShader(shader)
  }
  // A binding takes effect at the next link, so this has to stand before `linkProgram`. With the
  // input at 0 in every program, one enabled attribute array serves them all.
  gl.bindAttribLocation(program, 0, input)
  gl.linkProgram(program)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS))
    throw new Error(gl.getProgramInfoLog(program) || 'link')

  // Null is a valid entry: it marks a name without an active uniform, and WebGL ignores writes to
  // it. That is why `locationOf` asks `has` instead of testing the value.
  const locations = new Map<string, WebGLUniformLocation | null>()
  function locationOf(name: string) {
    if (!locations.has(name)) locations.set(name, gl.getUniformLocation(program, name))
    return locations.get(name)!
  }
  return {
    use() {
      // biome-ignore lint/correctness/useHookAtTopLevel: not a React hook
      gl.useProgram(program)
    },
    set(name, value) {
      const location = locationOf(name)
      if (value.length === 1) gl.uniform1fv(location, value)
      else if (value.length === 2) gl.uniform2fv(location, value)
      else if (value.length === 3) gl.uniform3fv(location, value)
      else gl.uniform4fv(location, value)
    },
    setList: (name, values) => gl.uniform3fv(locationOf(name), values),
    // The sampler receives the number of the unit, not the texture. The unit stays active
    // afterwards, so later texture calls act on it.
    setTexture(name, unit, texture) {
      gl.activeTexture(gl.TEXTURE0 + unit)
      gl.bindTexture(gl.TEXTURE_2D, texture)
      gl.uniform1i(locationOf(name), unit)
    },
  }
}
