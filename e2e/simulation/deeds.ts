import { arriving } from './arriving';
import type { Deed } from './deed';
import { gathering } from './gathering';
import type { Step } from './history';
import { trouble } from './trouble';
import { writing } from './writing';

/** Everything that can happen. */
export const deeds: Record<Step['deed'], Deed> = { ...arriving, ...gathering, ...writing, ...trouble };
