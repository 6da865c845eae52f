/*
 * Checks which files the download of an assignment finds for a teacher when the site refuses the
 * work of one of two students. The functions of a test server are replaced by small answers, and
 * then the real `getFiles` runs against them, from the list of assignments down to the files of
 * each plug-in.
 */
import { useAccounts } from '../../../../../testing/unit/account';
import { AddonModAssignPrefetchHandler } from './prefetch';

const COURSE = 7;
const MODULE = 90;
const ASSIGN = 12;

type Form = Record<string, string>;

describe('The download of an assignment', () => {
    const { server, signIn } = useAccounts();

    it('leaves out whom the teacher may not see, also on a site that knows fewer parameters', async () => {
        const refuse = (errorcode: string): object => ({ exception: 'core_exception', errorcode, message: 'No' });
        const getFile = (filename: string): object => ({ filename, fileurl: `${server.url}/${filename}` });

        Object.assign(server.functions, {
            // Only requests without `includenotenrolledcourses` get an answer, so the assignment
            // is found only if the app asks again without it.
            mod_assign_get_assignments: ({ includenotenrolledcourses }: Form) =>
                includenotenrolledcourses
                    ? refuse('invalidparameter')
                    : { courses: [{ assignments: [{ id: ASSIGN, cmid: MODULE, course: COURSE, name: 'Essay' }] }] },
            // There are no submissions here, so the ids 40 and 41 can come from the list of
            // participants only.
            mod_assign_get_submissions: () => ({ assignments: [{ assignmentid: ASSIGN, submissions: [] }] }),
            mod_assign_list_participants: () => [40, 41].map(id => ({ id, fullname: `Student ${id}` })),
            core_group_get_activity_groupmode: () => ({ groupmode: 0 }),
            mod_assign_get_submission_status: ({ userid }: Form) =>
                userid === '41'
                    ? refuse('nopermission')
                    : {
                          lastattempt: {
                              submission: {
                                  plugins: [
                                      { type: 'file', fileareas: [{ area: 'files', files: [getFile('essay.pdf')] }] },
                                  ],
                              },
                          },
                          previousattempts: [
                              {
                                  attemptnumber: 0,
                                  feedbackplugins: [
                                      {
                                          type: 'file',
                                          fileareas: [{ area: 'feedback_files', files: [getFile('marked.pdf')] }],
                                      },
                                  ],
                              },
                          ],
                      },
        });
        await signIn();

        const files = await AddonModAssignPrefetchHandler.getFiles({ id: MODULE, instance: ASSIGN } as never, COURSE);
        // `getFiles` answers with an empty list when anything throws, so these two names also show
        // that the refusal for student 41 was taken as no work. `marked.pdf` comes from an earlier
        // attempt and follows the submission's own file.
        expect(files.map(({ filename }) => filename)).toEqual(['essay.pdf', 'marked.pdf']);
    });
});
