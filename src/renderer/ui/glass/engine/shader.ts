/** The glass that flows into the body. */
const nearUniforms = (most: number) => `
uniform vec4 uNear[${most}];
uniform vec4 uNearEdge[${most}];
uniform vec4 uNearTint[${most}];
uniform vec4 uNearGlow[${most}];

float nearDistance(vec2 p, int i) {
  return roundBox(p - uNear[i].xy, uNear[i].zw, uNearEdge[i].x);
}`

/** Each point is drawn by the nearest of the pieces that flow together, and looks the same from both sides. */
const flowTogether = (most: number) => `
  for (int i = 0; i < ${most}; i++) {
    float melt = uNearEdge[i].y;
    if (melt <= 0.0) break;
    float other = nearDistance(p, i);
    edge = flow(edge, other, melt);
    float ahead = 0.5 * (other - own);
    // The lower piece reaches a little under the upper one, so that no line shows between them.
    drawn *= uNearEdge[i].z > 0.5 ? step(-1.0, ahead) : clamp(0.5 + ahead * uDpr, 0.0, 1.0);
    float share = clamp(0.5 - ahead / melt, 0.0, 1.0);
    tint = mix(tint, uNearTint[i], share);
    middle = mix(middle, uNear[i].xy, share);
  }`

/**
 * Draws a body of glass over a picture of what lies behind it. Positions are CSS pixels from the upper left corner of
 * the canvas, and the picture covers the box uPart. Without neighbours the shader is much faster.
 */
export const glassShader = (neighbours: number) => `#version 300 es
precision highp float;

uniform sampler2D uPicture;
uniform vec2 uSize;
uniform float uDpr;
uniform vec4 uPart;
uniform vec4 uBody;
uniform float uRadius;
uniform vec4 uBlob;
uniform float uBlobRadius;
uniform float uMelt;
uniform vec4 uBend;
uniform vec4 uTint;
uniform vec4 uEdge;
uniform vec3 uShadow;
uniform vec4 uGlow;
uniform float uHalo;
out vec4 outColor;

const vec2 LIGHT = vec2(-0.5, -0.866);

float roundBox(vec2 p, vec2 half_, float radius) {
  vec2 q = abs(p) - half_ + radius;
  return length(max(q, 0.0)) + min(max(q.x, q.y), 0.0) - radius;
}

/** The distance to two shapes that flow into each other. */
float flow(float a, float b, float melt) {
  float mixed = clamp(0.5 + 0.5 * (b - a) / melt, 0.0, 1.0);
  return mix(b, a, mixed) - melt * mixed * (1.0 - mixed);
}

float ownDistance(vec2 p) {
  float body = roundBox(p - uBody.xy, uBody.zw, uRadius);
  if (uBlob.z <= 0.0) return body;
  return flow(body, roundBox(p - uBlob.xy, uBlob.zw, uBlobRadius), uMelt);
}

${neighbours > 0 ? nearUniforms(neighbours) : ''}

/** Adds the light of a press to a colour. */
vec3 lit(vec3 color, vec2 p, vec4 glow) {
  float far = length(p - glow.xy) / glow.z;
  return color + (1.0 - color) * glow.w * exp(-2.5 * far * far);
}

vec3 behind(vec2 p) {
  return texture(uPicture, (p - uPart.xy) / uPart.zw).rgb;
}

void main() {
  vec2 p = vec2(gl_FragCoord.x / uDpr, uSize.y - gl_FragCoord.y / uDpr);
  float own = ownDistance(p);
  // The signed distance to the edge of the glass: negative inside.
  float edge = own;
  float drawn = 1.0;
  vec4 tint = uTint;
  vec2 middle = uBody.xy;
  ${neighbours > 0 ? flowTogether(neighbours) : ''}
  float inside = clamp(0.5 - edge * uDpr, 0.0, 1.0);
  vec2 slope = vec2(dFdx(edge), -dFdy(edge));

  float shade = 0.0;
  if (uShadow.x > 0.0) {
    float away = ownDistance(p - vec2(0.0, uShadow.z)) / uShadow.y;
    shade = uShadow.x * exp(-2.0 * pow(max(away + 0.35, 0.0), 2.0)) * (1.0 - inside);
  }
  // It ends within the room that the canvas has around the glass.
  float halo = uHalo * exp(-pow(max(edge, 0.0) / 6.0, 2.0)) * (1.0 - inside);
  vec4 around = vec4(vec3(halo), halo + shade * (1.0 - halo));
  if (inside <= 0.0) {
    outColor = around;
    return;
  }

  vec2 normal = slope / max(length(slope), 0.0001);

  // The rim is curved like a quarter of a circle, and bends the light most at the edge.
  float depth = 1.0 - clamp(-edge / uBend.x, 0.0, 1.0);
  float curve = 1.0 - sqrt(max(1.0 - depth * depth, 0.0));
  vec2 at = middle + (p - middle) * (1.0 - uBend.w * depth * depth);
  vec2 shift = -normal * uBend.y * curve;
  vec3 color = vec3(
    behind(at + shift * (1.0 + uBend.z)).r,
    behind(at + shift).g,
    behind(at + shift * (1.0 - uBend.z)).b
  );
  // The edge keeps more of the colours behind it than the middle, which carries the text.
  color = mix(color, tint.rgb, tint.a * (1.0 - 0.55 * curve));

  float facing = dot(normal, LIGHT);
  float line = smoothstep(1.6, 0.2, -edge);
  float sheen = 0.1 * curve * max(facing, 0.0);
  color = mix(color, uEdge.rgb, uEdge.a * clamp(line * (0.22 + 0.78 * facing * facing) + sheen, 0.0, 1.0));

  if (uGlow.w > 0.0) color = lit(color, p, uGlow);
  ${neighbours > 0 ? `for (int i = 0; i < ${neighbours}; i++) color = lit(color, p, uNearGlow[i]);` : ''}
  outColor = vec4(color * inside, inside) * drawn + around;
}`
