/**
 * Draws a body of glass over a picture of what lies behind it. Positions are CSS pixels from the upper left corner of
 * the canvas, and the picture reaches beyond it by uReach on every side.
 */
export const GLASS_SHADER = `#version 300 es
precision highp float;

uniform sampler2D uPicture;
uniform vec2 uSize;
uniform float uDpr;
uniform float uReach;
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
out vec4 outColor;

const vec2 LIGHT = vec2(-0.5, -0.866);

float roundBox(vec2 p, vec2 half_, float radius) {
  vec2 q = abs(p) - half_ + radius;
  return length(max(q, 0.0)) + min(max(q.x, q.y), 0.0) - radius;
}

/** The signed distance to the edge of the glass: negative inside. */
float edgeDistance(vec2 p) {
  float body = roundBox(p - uBody.xy, uBody.zw, uRadius);
  if (uBlob.z <= 0.0) return body;
  float blob = roundBox(p - uBlob.xy, uBlob.zw, uBlobRadius);
  float mixed = clamp(0.5 + 0.5 * (blob - body) / uMelt, 0.0, 1.0);
  return mix(blob, body, mixed) - uMelt * mixed * (1.0 - mixed);
}

vec3 behind(vec2 p) {
  return texture(uPicture, (p + uReach) / (uSize + 2.0 * uReach)).rgb;
}

void main() {
  vec2 p = vec2(gl_FragCoord.x / uDpr, uSize.y - gl_FragCoord.y / uDpr);
  float edge = edgeDistance(p);
  float inside = clamp(0.5 - edge * uDpr, 0.0, 1.0);

  float shade = 0.0;
  if (uShadow.x > 0.0) {
    float away = edgeDistance(p - vec2(0.0, uShadow.z)) / uShadow.y;
    shade = uShadow.x * exp(-2.0 * pow(max(away + 0.35, 0.0), 2.0)) * (1.0 - inside);
  }
  if (inside <= 0.0) {
    outColor = vec4(0.0, 0.0, 0.0, shade);
    return;
  }

  vec2 slope = vec2(
    edgeDistance(p + vec2(0.5, 0.0)) - edgeDistance(p - vec2(0.5, 0.0)),
    edgeDistance(p + vec2(0.0, 0.5)) - edgeDistance(p - vec2(0.0, 0.5))
  );
  vec2 normal = slope / max(length(slope), 0.001);

  // The rim is curved like a quarter of a circle, and bends the light most at the edge.
  float depth = 1.0 - clamp(-edge / uBend.x, 0.0, 1.0);
  float curve = 1.0 - sqrt(max(1.0 - depth * depth, 0.0));
  vec2 at = uBody.xy + (p - uBody.xy) * (1.0 - uBend.w * depth * depth);
  vec2 shift = -normal * uBend.y * curve;
  vec3 color = vec3(
    behind(at + shift * (1.0 + uBend.z)).r,
    behind(at + shift).g,
    behind(at + shift * (1.0 - uBend.z)).b
  );
  // The edge keeps more of the colours behind it than the middle, which carries the text.
  color = mix(color, uTint.rgb, uTint.a * (1.0 - 0.55 * curve));

  float facing = dot(normal, LIGHT);
  float line = smoothstep(1.6, 0.2, -edge);
  float sheen = 0.1 * curve * max(facing, 0.0);
  color = mix(color, uEdge.rgb, uEdge.a * clamp(line * (0.22 + 0.78 * facing * facing) + sheen, 0.0, 1.0));

  if (uGlow.w > 0.0) {
    float far = length(p - uGlow.xy) / uGlow.z;
    color += (1.0 - color) * uGlow.w * exp(-2.5 * far * far);
  }
  outColor = vec4(color * inside, inside + shade);
}`
