import { HONOUR_RULE } from '../../kit/quizzes/access';
import { quizzes } from '../activities/quiz';
import { COURSES } from '../courses';

// What needs plug-ins, on sites that have them.
quizzes.add(({ hasPlugins }) =>
    hasPlugins
        ? [
              {
                  id: 900,
                  course: COURSES.wetlands,
                  section: 2,
                  position: 0,
                  name: 'How deep is the pond?',
                  rules: [HONOUR_RULE],
                  pages: [[{ type: 'slider', text: '<p>How many metres deep is it?</p>', max: 10, answer: 3 }]],
              },
          ]
        : [],
);
