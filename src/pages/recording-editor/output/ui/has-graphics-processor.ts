const SOFTWARE_RENDERER = /SwiftShader|llvmpipe|Software/i;

let answer: boolean | undefined;

function probe(): boolean {
  const context = document.createElement('canvas').getContext('webgl');
  if (!context) return false;
  const names = context.getExtension('WEBGL_debug_renderer_info');
  const renderer = String(context.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER));
  context.getExtension('WEBGL_lose_context')?.loseContext();
  return !SOFTWARE_RENDERER.test(renderer);
}

/** Whether windows are drawn by a graphics processor. False in many virtual machines. */
export function hasGraphicsProcessor(): boolean {
  answer ??= probe();
  return answer;
}
