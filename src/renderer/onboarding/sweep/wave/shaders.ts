/** Draws the quad for every pass over a whole picture. */
export const QUAD_VERTEX = `#version 300 es
in vec2 aPos;
out vec2 vUv;
void main() {
  vUv = aPos * 0.5 + 0.5;
  gl_Position = vec4(aPos, 0.0, 1.0);
}`

/**
 * Reads the picture at a chosen mip level, to shrink it without skipping pixels. `blurInto` passes
 * the base-2 logarithm of the reduction: for 3 that is about 1.58, a mix of the half-size level 1
 * and the quarter-size level 2, so each pixel put out averages roughly the area it stands for.
 * Sampling level 0 instead would miss pixels between the samples and let fine text flicker in the
 * blur. A reduction of 1 gives level 0, a plain copy. The source needs its mipmaps and a mipmap
 * filter, which `setScreen` provides for the sharp texture.
 */
export const COPY_FRAG = `#version 300 es
precision highp float;
uniform sampler2D uTex;
uniform float uLod;
in vec2 vUv;
out vec4 outColor;
void main() {
  outColor = textureLod(uTex, vUv, uLod);
}`

/**
 * One direction of a Gaussian blur; run across and then down, it equals the full blur at far fewer
 * samples. `uStep` is one pixel along one axis and 0 along the other. Samples reach three sigmas:
 * for a sigma of 5 that is 15 to each side, 31 in all, with a weight of 0.61 at 5 pixels and 0.01
 * at 15. Dividing by the summed weights keeps the brightness although the tails are cut off.
 * Beyond the border the clamped texture repeats its edge pixels, so borders don't darken. At the
 * least sigma, 0.01, the neighbours weigh nothing and the picture stays as it is.
 */
export const BLUR_FRAG = `#version 300 es
precision highp float;
uniform sampler2D uTex;
uniform vec2 uStep;
uniform float uSigma;
in vec2 vUv;
out vec4 outColor;
void main() {
  int reach = min(int(ceil(3.0 * uSigma)), 48);
  vec4 sum = vec4(0.0);
  float total = 0.0;
  for (int i = -48; i <= 48; i++) {
    if (abs(i) > reach) continue;
    float weight = exp(-0.5 * float(i * i) / (uSigma * uSigma));
    sum += texture(uTex, vUv + float(i) * uStep) * weight;
    total += weight;
  }
  outColor = sum / total;
}`

/** Each dot is a position in points and a packed value: ten times its size, and its opacity as the fraction. */
export const DOT_VERT = `#version 300 es
in vec3 aDot;
uniform vec2 uSize;
uniform float uPoint;
out float vSize;
out float vOpacity;
void main() {
  gl_Position = vec4(aDot.x / uSize.x * 2.0 - 1.0, 1.0 - aDot.y / uSize.y * 2.0, 0.0, 1.0);
  gl_PointSize = uPoint;
  vSize = floor(aDot.z) / 10.0;
  vOpacity = fract(aDot.z);
}`

/**
 * Cuts a round white dot out of the square point. `far` is the distance from the centre in canvas
 * pixels, and the radius is half the size times the pixels per point. The edge is one pixel wide:
 * size 1.8 at scale 2 has a radius of 1.8, is full up to 1.3 pixels, half there at 1.8 and gone at
 * 2.3. The same value in all four channels is white multiplied by its opacity, as the blending
 * expects. With a square of 16 pixels a dot stays whole while size times scale is at most 15.
 */
export const DOT_FRAG = `#version 300 es
precision highp float;
uniform float uPoint;
uniform float uScale;
in float vSize;
in float vOpacity;
out vec4 outColor;
void main() {
  float far = length(gl_PointCoord - 0.5) * uPoint;
  outColor = vec4(vOpacity * clamp(vSize * uScale / 2.0 - far + 0.5, 0.0, 1.0));
}`

/**
 * Draws the page around the front: the old page ahead of it and the new one behind it, bent and blurred towards the
 * front and lit in the wave's colours, and the rim along the panel's edge. It is transparent where the page itself
 * shows the same. Lengths are points, with y pointing down.
 */
export const MAIN_FRAG = `#version 300 es
precision highp float;
uniform sampler2D uC0;
uniform sampler2D uC1;
uniform sampler2D uC2;
uniform sampler2D uR0;
uniform sampler2D uR1;
uniform sampler2D uR2;
uniform vec2 uSize;
uniform vec4 uOrigin;
uniform vec4 uShape;
uniform vec3 uForce;
uniform vec4 uLens;
uniform vec3 uBlur;
uniform vec4 uLight;
uniform vec4 uRim;
uniform vec4 uHair;
uniform vec3 uPanel;
uniform vec2 uState;
uniform vec3 uLumps[7];
uniform vec3 uColors[7];
uniform vec3 uAhead;
uniform vec3 uBehind;
in vec2 vUv;
out vec4 outColor;

const float PI = 3.14159265;

vec3 toRgb(vec3 lab) {
  float l = lab.x + 0.3963377774 * lab.y + 0.2158037573 * lab.z;
  float m = lab.x - 0.1055613458 * lab.y - 0.0638541728 * lab.z;
  float s = lab.x - 0.0894841775 * lab.y - 1.2914855480 * lab.z;
  l = l * l * l;
  m = m * m * m;
  s = s * s * s;
  vec3 linear = vec3(
    4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s,
    -1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s,
    -0.0041960863 * l - 0.7034186147 * m + 1.7076147010 * s);
  linear = clamp(linear, 0.0, 1.0);
  return mix(1.055 * pow(linear, vec3(1.0 / 2.4)) - 0.055, 12.92 * linear, step(linear, vec3(0.0031308)));
}

/** The colour at a share of the palette, which closes on itself. */
vec3 paletteAt(float share) {
  float at = fract(share) * 7.0;
  int i = int(at);
  return mix(uColors[i], uColors[(i + 1) % 7], smoothstep(0.0, 1.0, at - float(i)));
}

/** The distance from the origin as the front grows, and the direction in which it passes a point. */
vec3 frontAt(vec2 p) {
  float c = cos(uOrigin.z);
  float s = sin(uOrigin.z);
  vec2 d = p - uOrigin.xy;
  vec2 q = vec2((c * d.x + s * d.y) * uShape.y, -s * d.x + c * d.y);
  q.x = sign(q.x) * max(abs(q.x) - uOrigin.w, 0.0);
  float far = length(q);
  vec2 way = far > 0.001 ? q / far : vec2(0.0, -1.0);
  return vec3(far, c * way.x - s * way.y, s * way.x + c * way.y);
}

vec3 blurred(sampler2D sharp, sampler2D near, sampler2D far, vec2 p, float amount) {
  vec2 uv = clamp(p / uSize, 0.0, 1.0);
  if (amount <= 0.001) return texture(sharp, uv).rgb;
  vec3 soft = texture(near, uv).rgb;
  return amount < 0.5
    ? mix(texture(sharp, uv).rgb, soft, amount * 2.0)
    : mix(soft, texture(far, uv).rgb, amount * 2.0 - 1.0);
}

vec3 pageAt(vec2 p, float amount, float reveal) {
  vec3 content = reveal < 1.0 ? blurred(uC0, uC1, uC2, p, amount) : vec3(0.0);
  vec3 revealed = reveal > 0.0 ? blurred(uR0, uR1, uR2, p, amount) : vec3(0.0);
  return mix(content, revealed, reveal);
}

/** The place along the edge of the panel, clockwise from the middle of its top, and the distance inside it. */
vec2 edgeAt(vec2 p) {
  vec2 inner = max(uSize * 0.5 - uPanel.x, 0.0);
  vec2 d = p - uSize * 0.5;
  vec2 q = abs(d) - inner;
  float inside = uPanel.x - length(max(q, 0.0)) - min(max(q.x, q.y), 0.0);
  float arc = 0.5 * PI * uPanel.x;
  float quarter = inner.x + arc + inner.y;
  float along;
  if (q.x > 0.0 && q.y > 0.0) along = inner.x + atan(q.x, q.y) * uPanel.x;
  else if (q.y > q.x) along = abs(d.x);
  else along = inner.x + arc + inner.y - abs(d.y);
  if (d.y > 0.0) along = 2.0 * quarter - along;
  return vec2(d.x < 0.0 ? 4.0 * quarter - along : along, inside);
}

float lumpsAt(float along) {
  float light = 0.0;
  for (int i = 0; i < 7; i++) {
    float away = mod(along - uLumps[i].x + 0.5 * uPanel.y, uPanel.y) - 0.5 * uPanel.y;
    light += uLumps[i].z * exp(-pow(away / uLumps[i].y, 2.0));
  }
  return light;
}

/** Lays a colour over what is drawn. On a light page it tints, on a dark one it shines. */
vec4 over(vec4 drawn, vec3 lab, float amount) {
  float a = clamp(amount, 0.0, 1.0);
  return drawn * (1.0 - a) + vec4(toRgb(lab) * a, a);
}

void main() {
  vec2 p = vec2(vUv.x * uSize.x, (1.0 - vUv.y) * uSize.y);
  vec3 front = frontAt(p);
  vec2 way = front.yz;
  float d = front.x - uShape.x;
  float energy = uForce.x;
  float behind = max(-d, 0.0);
  float ahead = max(d, 0.0);

  // The page bends where the front passes, and is drawn towards the source before the launch.
  float bend = exp(-pow((ahead + behind * uLens.w) / (uLens.y * 0.5), 2.0));
  float pull = uForce.z * exp(-max(front.x - uShape.w, 0.0) / 140.0);
  vec2 shift = way * (pull - (uLens.x * energy + uShape.z) * bend);

  float softness = energy * (1.0 - smoothstep(0.0, d > 0.0 ? uBlur.x : uBlur.y, abs(d)));
  float reveal = uState.x * smoothstep(8.0, -8.0, d);
  vec3 color = pageAt(p + shift, softness, reveal);
  float split = uLens.z * energy * bend * 9.0;
  if (split > 0.2) {
    color.r = pageAt(p + shift + way * split, softness, reveal).r;
    color.b = pageAt(p + shift - way * split, softness, reveal).b;
  }
  // Ahead, the page itself shows as soon as nothing bends. Behind, the old page lies on top for some points more.
  float cover = d > 0.0
    ? max(1.0 - smoothstep(0.6, 1.0, d / max(uBlur.x, uLens.y)), smoothstep(0.1, 1.0, length(shift)))
    : 1.0 - smoothstep(uBlur.z, uBlur.z + 40.0 + uBlur.y * energy, behind);
  cover *= uState.y;
  vec4 drawn = vec4(color * cover, cover);

  // The light around the front.
  float light = uForce.y * uLight.z * exp(-(d > 0.0 ? 3.0 * d / uLight.x : 4.5 * behind / uLight.y));
  vec3 shine = paletteAt(dot(p - uOrigin.xy, vec2(0.7, 0.4)) / max(uSize.x, uSize.y) + 0.05 * uLight.w);
  drawn = over(drawn, mix(shine, mix(uBehind, uAhead, smoothstep(-30.0, 30.0, d)), 0.4), 0.8 * light);

  // The rim along the panel's edge and its hairline, until they clear.
  vec2 edge = edgeAt(p);
  float inside = max(edge.y, 0.0);
  float passed = uRim.x * smoothstep(uShape.x + 40.0, uShape.x - 40.0, front.x);
  float rim = mix(1.0, lumpsAt(edge.x), uPanel.z) * exp(-inside / uRim.y);
  rim *= passed * smoothstep(uRim.z, uRim.z + uRim.w, front.x);
  vec3 hue = paletteAt(edge.x / uPanel.y + 0.03 * uLight.w);
  drawn = over(drawn, hue, rim);
  float hair = uHair.y * smoothstep(uHair.x, 0.5 * uHair.x, inside);
  hair *= passed * smoothstep(uHair.w, uHair.w + uRim.w, front.x);
  drawn = over(drawn, mix(hue, vec3(1.0, 0.0, 0.0), uHair.z), hair);

  // Nothing is drawn outside the panel.
  outColor = drawn * smoothstep(-0.5, 0.5, edge.y);
}`
