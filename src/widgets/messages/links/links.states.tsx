/*
 * Shows links in message text in the gallery: in both kinds of bubble, with a very long address
 * and with search marks.
 */
import { Bubble } from '../../gallery/Bubble';
import { showStates } from '../../gallery/states';
import { renderTextWithLinks } from './renderTextWithLinks';

/**
 * Of the two brackets after `north` only the first belongs to the address, as it has its opening
 * one there.
 */
const text = 'Маршрут (https://example.org/ladoga_(north)), а билеты здесь: https://example.org/tickets?from=spb!';
const long = `https://example.org/${'very-long-address-'.repeat(8)}`;

export default showStates('Ссылки в тексте', {
  'В чужом сообщении': () => <Bubble>{renderTextWithLinks(text, false)}</Bubble>,
  'В своём': () => <Bubble isOwn>{renderTextWithLinks(text, true)}</Bubble>,
  'Длинный адрес': () => <Bubble>{renderTextWithLinks(long, false)}</Bubble>,
  'С пометками поиска': () => (
    <Bubble>
      {renderTextWithLinks(text, false, (piece) => (
        <mark>{piece}</mark>
      ))}
    </Bubble>
  ),
});
