import { type DOMAttributes, type DragEvent, useRef, useState } from 'react';

interface FileDrop {
  /** Files are being dragged over the element. */
  isOver: boolean;
  handlers: DOMAttributes<HTMLElement>;
}

export function carriesFiles({ dataTransfer }: { dataTransfer: DataTransfer | null }): boolean {
  return dataTransfer?.types.includes('Files') ?? false;
}

/** Makes an element take dropped files. Dragged text is left to the browser, which drops it into a field. */
export function useFileDrop(isActive: boolean, onFiles: (files: File[]) => void): FileDrop {
  const [isOver, setIsOver] = useState(false);
  // Every child reports its own enter and leave. A set, because a child that is removed meanwhile reports no leave.
  const entered = useRef(new Set<Node>());

  const forFiles =
    (handle: (event: DragEvent<HTMLElement>, target: Node) => void) => (event: DragEvent<HTMLElement>) => {
      const { target } = event;
      // React passes on the events of dialogs, which are drawn elsewhere.
      if (!(target instanceof Node) || !event.currentTarget.contains(target) || !carriesFiles(event)) return;
      if (isActive) event.preventDefault();
      handle(event, target);
      for (const node of entered.current) if (!node.isConnected) entered.current.delete(node);
      setIsOver(entered.current.size > 0);
    };

  return {
    isOver: isActive && isOver,
    handlers: {
      onDragEnter: forFiles((_, target) => isActive && entered.current.add(target)),
      onDragLeave: forFiles((_, target) => entered.current.delete(target)),
      onDragOver: forFiles(({ dataTransfer }) => {
        if (isActive) dataTransfer.dropEffect = 'copy';
      }),
      onDrop: forFiles(({ dataTransfer }) => {
        entered.current.clear();
        if (isActive) onFiles([...dataTransfer.files]);
      }),
    },
  };
}
