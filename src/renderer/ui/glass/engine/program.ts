/**
 * Builds a WebGL program whose fragment shader does the drawing, while the vertex shader only
 * passes on the corners of one triangle. Call `use` before `set`, since uniforms go to whichever
 * program is current.
 */
const VERTEX_SHADER = `#version 300 es
in vec2 aPos;
void main() {
  gl_Position = vec4(aPos, 0.0, 1.0);
}`

/** Compiles a fragment shader that is drawn over the whole canvas. Returns nothing when that fails. */
export function createProgram(gl: WebGL2RenderingContext, fragmentShader: string, name = 'glass') {
  const program = gl.createProgram()
  for (const [type, source] of [
    [gl.VERTEX_SHADER, VERTEX_SHADER],
    [gl.FRAGMENT_SHADER, fragmentShader],
  ] as const) {
    const shader = gl.createShader(type)!
    gl.shaderSource(shader, source)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
    // A lost context reports no success either, so it is kept out of the warning. A shader that
    // failed makes the link fail, which ends the function below.
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS) && !gl.isContextLost())
      console.warn(`[liquid-glass] ${name} shader failed to compile`, gl.getShaderInfoLog(shader))
  }
  gl.linkProgram(program)
  // biome-ignore lint/correctness/useHookAtTopLevel: not a React hook
  gl.useProgram(program)
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) return

  // One triangle that covers the whole canvas.
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer())
  // The long side runs from (3, -1) to (-1, 3) through (1, 1), so the square from -1 to 1 lies
  // inside.
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 3, -1, -1, 3]), gl.STATIC_DRAW)
  const position = gl.getAttribLocation(program, 'aPos')
  gl.enableVertexAttribArray(position)
  gl.vertexAttribPointer(position, 2, gl.FLOAT, false, 0, 0)

  const locations = new Map<string, WebGLUniformLocation | null>()
  return {
    use: () => gl.useProgram(program),
    set(name: string, value: readonly number[]) {
      // Asks `has`, so that a `null` for a uniform the shader doesn't use is remembered too.
      if (!locations.has(name)) locations.set(name, gl.getUniformLocation(program, name))
      const location = locations.get(name)!
      // The length picks the type. Longer lists fill arrays of `vec4`: 8 numbers set two.
      if (value.length === 1) gl.uniform1fv(location, value)
      else if (value.length === 2) gl.uniform2fv(location, value)
      else if (value.length === 3) gl.uniform3fv(location, value)
      else gl.uniform4fv(location, value)
    },
  }
}
