/** Some browsers open a file or a link that nothing took in place of the page, which would end a call and all uploads. */
export function refuseStrayDrops(): void {
  window.addEventListener('dragover', refuse);
  window.addEventListener('drop', refuse);
}

function refuse(event: DragEvent): void {
  const isOnField = event.target instanceof Element && event.target.matches('input, textarea');
  if (event.defaultPrevented || (isOnField && !carriesFiles(event))) return;
  event.preventDefault();
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
}

export function carriesFiles({ dataTransfer }: { dataTransfer: DataTransfer | null }): boolean {
  return dataTransfer?.types.includes('Files') ?? false;
}
