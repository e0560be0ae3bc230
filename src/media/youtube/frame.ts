/** Without a referrer YouTube refuses to play (error 153), and the bridge page doesn't know whom to talk to. */
export function prepareFrame(frame: HTMLIFrameElement, title = ''): void {
  frame.title = title || 'YouTube';
  frame.referrerPolicy = 'strict-origin-when-cross-origin';
  frame.allow = 'autoplay; encrypted-media; picture-in-picture; fullscreen';
  frame.style.cssText = 'display:block;width:100%;height:100%;border:0';
}

export function createFrame(address: string, title?: string): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  prepareFrame(frame, title);
  frame.src = address;
  return frame;
}
