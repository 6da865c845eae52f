/*
 * Adds activities to the wetlands course that use a slider, a rule of honour, a question
 * behaviour, a place and stars, and offers them only where hasPlugins is true. Each of the three
 * callbacks for activities gets that flag and answers with an empty list when it is false. The
 * work for the workshop is added by a call of its own and finds its workshop by id. The quizzes,
 * the assignment and the workshop share section 2.
 */
import {
    AddonModWorkshopOverallFeedbackMode,
    AddonModWorkshopPhase,
    AddonModWorkshopSubmissionType,
} from '../../../src/core/site-protocol/workshop';
import { daysAgo, daysAhead } from '../../kit/clock';
import { SOURCE_BEHAVIOUR } from '../../kit/questions/question';
import { HONOUR_RULE } from '../../kit/quizzes/access';
import { assignments } from '../activities/assign';
import { quizzes } from '../activities/quiz';
import { addWorkshopWork, workshops } from '../activities/workshop';
import { COURSES } from '../courses';
import { STUDENT_ID } from '../people';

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
              {
                  id: 901,
                  course: COURSES.wetlands,
                  section: 2,
                  position: 1,
                  name: 'Look it up',
                  preferredbehaviour: SOURCE_BEHAVIOUR,
                  allowofflineattempts: true,
                  pages: [
                      [
                          {
                              type: 'shortanswer',
                              text: '<p>What does a heron eat most?</p>',
                              answers: [{ text: 'fish' }],
                          },
                      ],
                  ],
              },
          ]
        : [],
);

// Position 2 puts it behind the two quizzes, which hold 0 and 1 in the same section. Its id is
// that of the first quiz too, so an id means something only together with the kind of activity.
assignments.add(({ hasPlugins }) =>
    hasPlugins
        ? [
              {
                  ...{ id: 900, course: COURSES.wetlands, section: 2, position: 2, duedate: daysAhead(5), grade: 100 },
                  name: 'A page from outside',
                  accepts: { text: true, place: true },
              },
          ]
        : [],
);

// The two grades add up to 100: 80 for the work and 20 for assessing. It stands in the assessment
// phase and takes text without attachments, which is why the submission below has content and no
// files.
workshops.add(({ hasPlugins }) =>
    hasPlugins
        ? [
              {
                  ...{ id: 900, course: COURSES.wetlands, section: 2, grade: 80, gradinggrade: 20 },
                  name: 'Stars for sketches',
                  phase: AddonModWorkshopPhase.PHASE_ASSESSMENT,
                  strategy: 'stars',
                  aspects: [{ description: '<p>How do you like it?</p>' }],
                  text: AddonModWorkshopSubmissionType.SUBMISSION_TYPE_REQUIRED,
                  attachments: AddonModWorkshopSubmissionType.SUBMISSION_TYPE_DISABLED,
                  feedbackmode: AddonModWorkshopOverallFeedbackMode.DISABLED,
              },
          ]
        : [],
);

// The ids make a chain: the assessment points to submission 900, and that to workshop 900, so
// change them together. The assessment has no answers and a modified of 0: it is given to the
// student, and still to be filled in.
addWorkshopWork(() => ({
    submissions: [
        {
            ...{ id: 900, workshop: 900, user: 5, title: 'A duck, from behind', content: '<p>It went.</p>' },
            ...{ created: daysAgo(2), modified: daysAgo(2) },
        },
    ],
    assessments: [{ id: 900, submission: 900, reviewer: STUDENT_ID, weight: 1, modified: 0, answers: [] }],
}));
