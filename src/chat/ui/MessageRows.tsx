import { type ComponentType, createContext, memo, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { MessageBoundary } from '../../widgets/format/MessageBoundary';
import type { Conversation } from '../conversation';
import { hasActivePlayer } from '../list/nearness';
import type { Row, RowBlock } from '../list/rows';
import css from './MessageRows.module.css';

/** What a layout's own row gets. Its outermost bubble element carries the id `rowElementId(row.message.id)`. */
export interface RowProps {
  row: Row;
  conversation: Conversation;
}

interface MessageRowsProps {
  conversation: Conversation;
  Row: ComponentType<RowProps>;
}

/** Whether this part of the list is near the viewport. Files are held open only there. */
export const NearContext = createContext(true);

/** All loaded messages, drawn by the layout's row. Only rows that changed are rendered again. */
export const MessageRows = memo(function MessageRows({ conversation, Row }: MessageRowsProps) {
  const blocks = useStore(conversation.list.store, (state) => state.blocks);
  return blocks.map((block) => <Block key={block.key} block={block} conversation={conversation} Row={Row} />);
});

const Block = memo(function Block({ block, conversation, Row }: MessageRowsProps & { block: RowBlock }) {
  const element = useRef<HTMLDivElement>(null);
  // New blocks are laid out once: from then on the browser knows their real height.
  const [isNear, setNear] = useState(true);
  const { nearness } = conversation.follow;

  useEffect(() => {
    const { current } = element;
    if (!current) return undefined;
    return nearness.watch(current, (next) => setNear(next || hasActivePlayer(current)));
  }, [nearness]);

  return (
    <NearContext value={isNear}>
      <div ref={element} className={isNear ? css.near : css.far}>
        {block.rows.map((row) => (
          <MessageRow key={row.message.id} row={row} conversation={conversation} Row={Row} />
        ))}
      </div>
    </NearContext>
  );
});

const MessageRow = memo(function MessageRow({ row, conversation, Row }: RowProps & MessageRowsProps) {
  return (
    <MessageBoundary message={row.message}>
      <Row row={row} conversation={conversation} />
    </MessageBoundary>
  );
});
