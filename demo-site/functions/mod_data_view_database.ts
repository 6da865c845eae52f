import { databases } from '../content/activities/data';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(databases, 'databaseid');
