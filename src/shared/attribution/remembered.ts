/** The same function, computing each answer once. The answers live as long as the function. */
export function remembered<Question, Answer>(find: (question: Question) => Answer): (question: Question) => Answer {
  const answers = new Map<Question, Answer>();
  return (question) => {
    const known = answers.get(question);
    if (known !== undefined) return known;
    const answer = find(question);
    answers.set(question, answer);
    return answer;
  };
}
