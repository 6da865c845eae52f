import { defineFunction } from '../kit/function';
import { int } from '../kit/types';

export default defineFunction({ parameters: {}, answer: int(), run: () => 1 });
