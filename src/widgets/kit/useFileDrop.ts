import { type DOMAttributes, type DragEvent, useRef, useState } from 'react';
import { excerpt } from '../../core/tools/excerpt';
import { showNotice } from '../notices/notices';
import { carriesFiles } from './strayDrops';

interface FileDrop {
  /** Files are being dragged over the element. */
  isOver: boolean;
  handlers: DOMAttributes<HTMLElement>;
}

/** The files that were dropped or pasted. A folder comes as a file, too, but nobody can read it. */
export function takeFiles({ items, files }: DataTransfer): File[] {
  const entries = [...items].filter(({ kind }) => kind === 'file').map((item) => item.webkitGetAsEntry?.());
  const folders = [...files].filter((_, index) => entries[index]?.isDirectory);
  const [folder] = folders;
  if (folder) showNotice(`«${excerpt(folder.name)}» — это папка. Выберите файлы в ней`, 'error');
  return [...files].filter((file) => !folders.includes(file));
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
        if (isActive) onFiles(takeFiles(dataTransfer));
      }),
    },
  };
}
