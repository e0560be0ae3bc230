import type { ComponentType } from 'react';

/**
 * The developers' page (`/widgets.html` of `npm run dev`) shows every widget in its telling states.
 * To add yours, put a file `NAME.states.tsx` beside the widget; it is found by its name:
 *
 *   import { showStates } from '../gallery/states';
 *
 *   export default showStates('Опрос', {
 *     'Без голосов': () => <PollMessage poll={fresh} />,
 *     'Закрыт': () => <PollMessage poll={closed} />,
 *   });
 *
 * Each state is a component, so it may use hooks. Show long names, nothing, much and errors.
 * What covers the screen (sheets, dialogs, viewers) opens by a button of its state.
 * Widgets that need a session: `standInSession` in `widgets/testing`.
 *
 * For screenshots: `/widgets.html?page=TITLE&theme=ocean` shows the states without the frame around them,
 * `&state=NAME` only one of them.
 */
export interface StatesPage {
  title: string;
  states: Record<string, ComponentType>;
}

export function showStates(title: string, states: Record<string, ComponentType>): StatesPage {
  return { title, states };
}
