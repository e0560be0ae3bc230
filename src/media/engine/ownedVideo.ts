/** An engine's one video element. While no screen shows it, it plays on in a hidden corner of the page. */
export interface OwnedVideo {
  element: HTMLVideoElement;
  /** null for the hidden corner. */
  moveTo(container: HTMLElement | null): void;
  remove(): void;
}

type Container = HTMLElement & { moveBefore?(node: Node, before: Node | null): void };

/** Moves an element together with what plays in it. False where the browser can't: frames in it then load anew. */
export function moveElement(element: HTMLElement, container: Container): boolean {
  if (container.moveBefore && container.isConnected && element.isConnected) {
    container.moveBefore(element, null);
    return true;
  }
  container.append(element);
  return false;
}

export function createOwnedVideo(): OwnedVideo {
  const host = document.createElement('div');
  host.dataset.qelPersistentPlayerHost = 'true';
  host.inert = true;
  host.style.cssText = 'position:fixed;right:0;bottom:0;width:1px;height:1px;opacity:0;overflow:hidden;z-index:-1';

  const element = document.createElement('video');
  element.playsInline = true;
  element.preload = 'auto';
  // The container says how the picture fits. Out of the pointer's reach, the element has no menu
  // that would copy its address, in which the token may stand.
  element.style.cssText = 'display:block;width:100%;height:100%;object-fit:inherit;pointer-events:none';

  host.append(element);
  document.body.append(host);

  return {
    element,
    moveTo(container) {
      const target = container ?? host;
      if (element.parentElement !== target) moveElement(element, target);
    },
    remove() {
      element.remove();
      host.remove();
    },
  };
}
