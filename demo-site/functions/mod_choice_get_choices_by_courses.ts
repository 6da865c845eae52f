import { choices, withDefaults } from '../content/activities/choice';
import { defineInstancesFunction } from '../kit/instances-function';
import { bool, int } from '../kit/types';

export default defineInstancesFunction(
    choices,
    'choices',
    {
        publish: int(),
        showresults: int(),
        allowupdate: bool(),
        allowmultiple: bool(),
        timeopen: int(),
        timeclose: int(),
        showpreview: bool(),
    },
    choice => ({
        ...withDefaults(choice),
        timeopen: choice.timeopen ?? 0,
        timeclose: choice.timeclose ?? 0,
        showpreview: true,
    }),
);
